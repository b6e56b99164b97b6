/*
 * Builds the record that describes a skill from the text of its SKILL.md. Name, description and
 * triggers come from the top level of the front matter, the settings from the map under vx, where
 * unusable values fall back to a default. Mode is worked out before the rest, because surface and
 * platform depend on it. The card of an example page is a copy of a finished record with a few
 * fields replaced.
 */
import { basename } from 'node:path';
import {
  type FrontmatterMap,
  type FrontmatterValue,
  parseFrontmatter,
} from '@vantrel/platform/front-matter';
import {
  normalizeMode,
  normalizePlatform,
  normalizeScenario,
  normalizeSurface,
  type SkillMode,
  type SkillSurface,
  searchText,
} from './classification.ts';
import {
  derivePrompt,
  normalizeBoolHint,
  normalizeCategory,
  normalizeCraftRequires,
  normalizeCritiquePolicy,
  normalizeDefaultFor,
  normalizeFeatured,
  normalizeFidelity,
} from './settings.ts';
import { collectReferencedSideFiles, withSkillRootPreamble } from './skill-root.ts';

/** A skill or design template, or one example page of such a folder. */
export interface SkillRecord {
  /**
   * Unique within a listing, as listSkills keeps the first record that claims it.
   */
  id: string;
  name: string;
  description: string;
  /**
   * Items stay as they were parsed, so they need not be text.
   */
  triggers: FrontmatterValue[];
  mode: SkillMode;
  surface: SkillSurface;
  source: 'user' | 'built-in';
  craftRequires: string[];
  platform: 'desktop' | 'mobile' | null;
  scenario: string;
  category: string | null;
  previewType: string;
  designSystemRequired: boolean;
  defaultFor: string[];
  upstream: string | null;
  /**
   * Null means that no usable weight was given, which is not the same as a weight of 0.
   */
  featured: number | null;
  /** This and the next two tell a new project how to match the skill's example page. */
  fidelity: 'wireframe' | 'high-fidelity' | null;
  speakerNotes: boolean | null;
  animations: boolean | null;
  examplePrompt: string;
  aggregatesExamples: boolean;
  critiquePolicy: 'required' | 'opt-in' | 'opt-out' | null;
  /**
   * Starts with the skill root preamble when the folder has attachments, so it can differ from the
   * file's text and must be stripped before it is written back.
   */
  body: string;
  /**
   * A card has its parent's folder here.
   */
  dir: string;
}

export interface SkillFolder {
  dir: string;
  source: SkillRecord['source'];
  /** The text of its `SKILL.md`. */
  text: string;
  hasAttachments: boolean;
  exampleKeys: readonly string[];
}

const textAt = (map: FrontmatterMap, key: string): string | undefined => {
  const value = map[key];
  return typeof value === 'string' ? value : undefined;
};

/**
 * A missing key, a scalar and a list all give an empty map, so lookups can be chained, as in vx,
 * craft, requires, without a check at each step.
 */
function mapAt(map: FrontmatterMap, key: string): FrontmatterMap {
  const value = map[key];
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {};
}

/** The id under which the library lists a folder. */
export function skillIdOf(data: FrontmatterMap, dir: string): string {
  // An empty name falls back to the folder's name too, which ?? would not do.
  return textAt(data, 'name') || basename(dir);
}

export function buildSkillRecord(folder: SkillFolder): SkillRecord {
  const { dir, source, text, hasAttachments, exampleKeys } = folder;
  const { data, body } = parseFrontmatter(text);
  const vx = mapAt(data, 'vx');
  const id = skillIdOf(data, dir);
  const description = textAt(data, 'description') ?? '';
  const triggers = data['triggers'];
  const haystack = searchText(data['description'], body);
  const mode = normalizeMode(vx['mode'], haystack);
  // Only a real boolean is heeded below; a missing key or a string leaves the requirement on.
  const designSystemRequired = mapAt(vx, 'design_system')['requires'];
  return {
    id,
    name: id,
    description,
    triggers: Array.isArray(triggers) ? triggers : [],
    mode,
    surface: normalizeSurface(vx['surface'], mode),
    source,
    craftRequires: normalizeCraftRequires(mapAt(vx, 'craft')['requires']),
    platform: normalizePlatform(vx['platform'], mode, haystack),
    scenario: normalizeScenario(vx['scenario'], haystack),
    category: normalizeCategory(vx['category']),
    previewType: textAt(mapAt(vx, 'preview'), 'type') ?? 'html',
    designSystemRequired: typeof designSystemRequired === 'boolean' ? designSystemRequired : true,
    defaultFor: normalizeDefaultFor(vx['default_for']),
    upstream: textAt(vx, 'upstream') ?? null,
    featured: normalizeFeatured(vx['featured']),
    fidelity: normalizeFidelity(vx['fidelity']),
    speakerNotes: normalizeBoolHint(vx['speaker_notes']),
    animations: normalizeBoolHint(vx['animations']),
    examplePrompt: derivePrompt(vx['example_prompt'], description),
    aggregatesExamples: exampleKeys.length > 0,
    critiquePolicy: normalizeCritiquePolicy(mapAt(vx, 'critique')['policy']),
    body: hasAttachments
      ? withSkillRootPreamble(body, dir, collectReferencedSideFiles(body))
      : body,
    dir,
  };
}

/** The card of one example page: it works like its skill and only shows another picture. */
export function derivedCard(parent: SkillRecord, exampleKey: string): SkillRecord {
  // The spread comes first so that the fields after it win. Body, mode and folder stay the
  // parent's, while the cleared fields keep a card from being featured or a default beside its
  // skill.
  return {
    ...parent,
    id: `${parent.id}:${exampleKey}`,
    name: humanizeExampleName(exampleKey),
    craftRequires: [],
    defaultFor: [],
    featured: null,
    aggregatesExamples: false,
  };
}

/**
 * "landing_page-v2" gives "Landing Page V2"; capitals inside a word are lost, so "API-docs" gives
 * "Api Docs".
 */
export function humanizeExampleName(key: string): string {
  return key
    .replace(/[-_\s]+/g, ' ')
    .trim()
    .split(' ')
    .map((word) => word.slice(0, 1).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');
}

/*
 * An HTML page is read once into text and style blocks, and every rule that applies gets that same
 * page and answers with a finding or undefined. The purple gradient rule runs first, because its
 * result decides whether the other colour clichés run at all.
 */
import {
  accentOveruse,
  defaultIndigo,
  purpleGradient,
  rawHex,
  trustGradient,
} from './colour-rules.ts';
import {
  emojiIcon,
  externalImage,
  fillerCopy,
  inventedMetric,
  scrollIntoView,
} from './content-rules.ts';
import type { LintFinding } from './finding.ts';
import { readPage } from './page.ts';
import { missingSectionAnchor, slideRhythm, slideThemeMissing } from './section-rules.ts';
import { allCapsWithoutTracking, leftAccentCard, sansDisplay } from './style-rules.ts';

/** What a purple gradient has reported already. */
const COLOUR_CLICHES = [trustGradient, defaultIndigo];

/**
 * Findings come out in this order, and the renderer's stable sort keeps it among findings of equal
 * severity.
 */
const RULES = [
  emojiIcon,
  leftAccentCard,
  sansDisplay,
  inventedMetric,
  fillerCopy,
  scrollIntoView,
  allCapsWithoutTracking,
  externalImage,
  rawHex,
  accentOveruse,
  missingSectionAnchor,
  slideThemeMissing,
  slideRhythm,
];

/** The marks of generic, machine-made design in an HTML page: at most one finding a rule. */
export function lintArtifact(html: unknown): LintFinding[] {
  if (typeof html !== 'string' || html === '') return [];
  const page = readPage(html);
  const purple = purpleGradient(page);
  const rules = purple ? RULES : [...COLOUR_CLICHES, ...RULES];
  // Rules without a finding leave undefined, which is dropped here.
  return [purple, ...rules.map((rule) => rule(page))].filter((finding) => finding !== undefined);
}

import { EventEmitter } from 'node:events';
import type { MemoryType } from '@vantrel/contracts/protocol';
import type { ExtractionEvent } from './extraction/extraction-log.ts';

export type MemorySource = 'manual' | 'heuristic' | 'llm';

export type MemoryChange =
  | { kind: 'index' }
  | { kind: 'config'; enabled: boolean }
  | {
      kind: 'upsert';
      id: string;
      name: string;
      description: string;
      type: MemoryType;
      source: MemorySource;
    }
  | { kind: 'delete'; id: string }
  | { kind: 'extract'; count: number; source: Exclude<MemorySource, 'manual'> };

export interface MemoryEventMap {
  change: [MemoryChange & { at: number }];
  extraction: [ExtractionEvent];
}

/** Tells whoever listens what happens to the memory. Every open event stream is a subscriber. */
export const memoryEvents = new EventEmitter<MemoryEventMap>().setMaxListeners(64);

/** Every subscriber has run when this returns. */
export function emitChange(change: MemoryChange): void {
  memoryEvents.emit('change', { ...change, at: Date.now() });
}

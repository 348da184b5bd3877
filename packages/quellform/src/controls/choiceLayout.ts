/** How the choices of a question stand side by side. */
import type { QuestionRecord } from '../engine/types';
import { appearanceTokens } from './questionReading';

export type ColumnLayout = { mode: 'pack' } | { mode: 'fixed'; count: number } | { mode: 'responsive' };

export const columnLayout = (question: QuestionRecord): ColumnLayout | undefined => {
  const tokens = appearanceTokens(question.appearance);
  if (tokens.includes('columns-pack')) return { mode: 'pack' };
  const counts = tokens.map((token) => Number(/^columns-(\d+)$/.exec(token)?.[1] ?? 0));
  const count = counts.find((candidate) => candidate > 0);
  if (count !== undefined) return { mode: 'fixed', count };
  return tokens.includes('columns') ? { mode: 'responsive' } : undefined;
};

const lengthOf = (text: string) => [...text].length;

const MOST_GRID_CHOICES = 6;
const LONGEST_GRID_LABEL = 24;
const GRID_GAP = 8;

/** Whether the choices are few and short enough to stand in a grid. */
export const suitsGrid = (labels: readonly string[]): boolean =>
  labels.length >= 2 &&
  labels.length <= MOST_GRID_CHOICES &&
  labels.every((label) => lengthOf(label) <= LONGEST_GRID_LABEL);

const NARROWEST_CELL = 96;
/** A cell's edges, indicator and gaps. */
const CELL_FRAME = 58;
const LETTER_WIDTH = 9;

/** Columns of the grid in a given width: as many as leave room for the longest word. */
export const gridOf = (
  labels: readonly string[],
  { width, mostColumns, fontScale = 1 }: { width: number; mostColumns: number; fontScale?: number | undefined },
): { columns: number; cellWidth: number } => {
  const longestWord = Math.max(0, ...labels.flatMap((label) => label.split(/\s+/)).map(lengthOf));
  const narrowest = Math.max(NARROWEST_CELL, CELL_FRAME + LETTER_WIDTH * fontScale * longestWord);
  const cellWidth = (columns: number) => (width - GRID_GAP * (columns - 1)) / columns;
  let columns = Math.min(labels.length, mostColumns);
  while (columns > 1 && cellWidth(columns) < narrowest) columns -= 1;
  return { columns, cellWidth: Math.floor(cellWidth(columns)) };
};

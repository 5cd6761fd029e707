/** Parts of a card that show a percentage with a small chart; `sales` have an amount above it. */
export type FigurePart = 'figure' | 'second-figure' | 'sales' | 'second-sales';

export type CardPart =
  | FigurePart
  | 'picture'
  | 'second-picture'
  | 'heading'
  | 'badge'
  | 'amount'
  | 'separator'
  | 'leaderboard'
  | 'charts'
  | 'action';

export interface CardTemplate {
  /** Parts stand side by side, below each other, below each other in the middle, or on a picture. */
  arrangement: 'row' | 'column' | 'centre' | 'banner';
  parts: CardPart[];
  /** Minimum width of a card. */
  width?: string;
}

/** Templates of cards by the names that metadata have for them. */
export const cardTemplates: Record<string, CardTemplate> = {
  default: { arrangement: 'row', parts: ['picture', 'heading', 'action', 'badge', 'amount'] },
  person: { arrangement: 'centre', parts: ['picture', 'second-picture', 'heading', 'badge', 'amount', 'action'], width: '10em' },
  compact: { arrangement: 'row', parts: ['badge', 'heading', 'amount'] },
  amount: { arrangement: 'centre', parts: ['amount', 'heading', 'badge'], width: '9em' },
  share: { arrangement: 'centre', parts: ['heading', 'figure'], width: '9em' },
  shares: { arrangement: 'row', parts: ['heading', 'figure', 'second-figure'], width: '19em' },
  target: { arrangement: 'row', parts: ['picture', 'heading', 'action', 'amount', 'figure'], width: '19em' },
  sales: { arrangement: 'column', parts: ['heading', 'sales'], width: '9em' },
  'sales-split': { arrangement: 'column', parts: ['heading', 'sales', 'separator', 'second-sales'], width: '9em' },
  leaderboard: { arrangement: 'column', parts: ['heading', 'leaderboard'], width: '19em' },
  charts: { arrangement: 'column', parts: ['heading', 'charts'], width: '19em' },
  banner: { arrangement: 'banner', parts: ['picture', 'heading', 'badge'], width: '19em' },
}; // prettier-ignore

export const templateOf = (name: string): CardTemplate =>
  (Object.hasOwn(cardTemplates, name) && cardTemplates[name]) || cardTemplates.default!;

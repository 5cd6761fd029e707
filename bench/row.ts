/**
 * A measured figure. The page of the bench runs the functions, each row in a page of its own.
 * `ours` and `baseline` take turns; their median times give the ratio.
 */
export type BenchRow = {
  name: string;
  /** The highest ratio that is good enough; for a `figure`, its highest value. */
  limit: number;
} & (
  | {
      /** Before everything, untimed. */
      prepare?(): unknown;
      ours(): unknown;
      baseline(): unknown;
      /** After each run of either, untimed. */
      tidy?(): unknown;
      runs?: number;
    }
  | {
      /** A figure that is no time, held against its limit as it is: elements left over, the longest frame. */
      figure(): number | Promise<number>;
      unit: string;
      /** How many times slower the processor is made. */
      slowdown?: number;
    }
);

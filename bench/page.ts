import type { BenchRow } from './row.ts';

// The page that `scripts/bench.mjs` opens for each row, and whose functions it calls.
const files = import.meta.glob<{ rows: BenchRow[] }>('./*.bench.ts');

const median = (times: number[]) => times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)]!;

async function timeOf(work: () => unknown, tidy?: () => unknown): Promise<number> {
  // Work that waits for frames would always begin at the same point of one, and jump by whole frames.
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 17));
  const start = performance.now();
  await work();
  const time = performance.now() - start;
  await tidy?.();
  return time;
}

async function load(file: string): Promise<BenchRow[]> {
  return (await files[file]!()).rows;
}

Object.assign(window, {
  listRows: async () =>
    (
      await Promise.all(
        Object.keys(files).map(async (file) =>
          (await load(file)).map((row, index) => ({ file, index, slowdown: 'slowdown' in row ? row.slowdown : 1 })),
        ),
      )
    ).flat(),

  async measureRow(file: string, index: number) {
    const row = (await load(file))[index]!;
    if ('figure' in row) return { name: row.name, limit: row.limit, ours: await row.figure(), unit: row.unit };
    await row.prepare?.();
    const [ours, baseline]: [number[], number[]] = [[], []];
    // The first round only warms up.
    for (let run = 0; run <= (row.runs ?? 9); run++) {
      const ourTime = await timeOf(row.ours, row.tidy);
      const baseTime = await timeOf(row.baseline, row.tidy);
      if (run > 0) {
        ours.push(ourTime);
        baseline.push(baseTime);
      }
    }
    return { name: row.name, limit: row.limit, ours: median(ours), baseline: median(baseline), unit: 'ms' };
  },
});

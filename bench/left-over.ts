const { gc } = globalThis as { gc?: () => void };

async function usedHeap(): Promise<number> {
  for (let run = 0; run < 5; run++) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    gc?.();
  }
  return (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize / 1024;
}

/**
 * Kilobytes that each of the last forty of fifty rounds has left behind; what V8 itself learns is part of it. A round
 * opens a screen and closes it again.
 */
export async function leftOver(round: () => Promise<void>): Promise<number> {
  let tenth = 0;
  for (let opening = 1; opening <= 50; opening++) {
    await round();
    if (opening === 10) tenth = await usedHeap();
  }
  return ((await usedHeap()) - tenth) / 40;
}

const nextFrame = () => new Promise<number>((done) => requestAnimationFrame(() => done(performance.now())));

/**
 * The longest frame while a list scrolls: evenly, faster than a finger can, and in leaps. A busy machine delays frames
 * anywhere, so each place counts by its best of several runs, each in a list that was opened anew.
 */
export async function longestFrame(open: () => Promise<{ element: Element; close(): void }>): Promise<number> {
  const frames: number[] = [];
  for (let run = 0; run < 4; run++) {
    const { element, close } = await open();
    let last = await nextFrame();
    for (let place = 0; place < 150; place++) {
      element.scrollTop += place % 10 ? 250 : 12_000;
      const now = await nextFrame();
      frames[place] = Math.min(frames[place] ?? Infinity, now - last);
      last = now;
    }
    close();
  }
  return Math.max(...frames);
}

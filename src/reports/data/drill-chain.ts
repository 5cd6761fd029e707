/** Chains of components that were opened from each other. The first of a chain always shows. */
export class DrillChains {
  private readonly chains = new Map<string, string[]>();

  /** Adds a component behind its parent. Without a parent it begins a chain. */
  putIdListInMap(id: string, parent = ''): void {
    if (!parent) this.chains.set(id, [id]);
    else this.chainOf(parent)?.push(id);
  }

  private chainOf(id: string): string[] | undefined {
    return [...this.chains.values()].find((chain) => chain.includes(id));
  }

  /** Removes a component and all that were opened from it. Returns them, the last one first. */
  closeDrillDown(id: string): string[] {
    const chain = this.chainOf(id);
    return chain ? chain.splice(chain.indexOf(id)).reverse() : [];
  }

  /** The component that was opened from this one, if there is one. */
  openedFrom(id: string): string | undefined {
    const chain = this.chainOf(id);
    return chain?.[chain.indexOf(id) + 1];
  }

  clear(): void {
    this.chains.clear();
  }
}

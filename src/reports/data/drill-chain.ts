/** Components that were opened from each other, from the one that stands there always to the last one. */
export class DrillChains {
  private readonly chains = new Map<string, string[]>();

  /** Without a parent a chain begins anew. */
  putIdListInMap(id: string, parent = ''): void {
    if (!parent) this.chains.set(id, [id]);
    else this.chainOf(parent)?.push(id);
  }

  private chainOf(id: string): string[] | undefined {
    return [...this.chains.values()].find((chain) => chain.includes(id));
  }

  /** Takes a component out, and all that were opened from it. Gives them, the last one first. */
  closeDrillDown(id: string): string[] {
    const chain = this.chainOf(id);
    return chain ? chain.splice(chain.indexOf(id)).reverse() : [];
  }

  /** What was opened from a component. */
  behind(id: string): string | undefined {
    const chain = this.chainOf(id);
    return chain?.[chain.indexOf(id) + 1];
  }

  clear(): void {
    this.chains.clear();
  }
}

/** Passes the events of one owner to its listeners. `on` returns a function that ends the listening. */
export class Events<News extends object> {
  private readonly listeners = new Map<keyof News, Set<(value: never) => void>>();

  on<Name extends keyof News>(name: Name, listener: (value: News[Name]) => void): () => void {
    let listening = this.listeners.get(name);
    if (!listening) this.listeners.set(name, (listening = new Set()));
    listening.add(listener);
    return () => listening.delete(listener);
  }

  emit<Name extends keyof News>(name: Name, value: News[Name]): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) (listener as (value: News[Name]) => void)(value);
  }
}

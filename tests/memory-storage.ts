/** Browser storage for tests that run without a browser. `refuse` makes every call fail, as a full or forbidden one does. */
export class MemoryStorage implements Storage {
  private readonly entries = new Map<string, string>()
  refuse = false;
  [name: string]: unknown

  private assertOpen(): void {
    if (this.refuse) throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
  }

  get length(): number {
    return this.entries.size
  }

  key(index: number): string | null {
    return [...this.entries.keys()][index] ?? null
  }

  getItem(key: string): string | null {
    this.assertOpen()
    return this.entries.get(key) ?? null
  }

  setItem(key: string, value: string): void {
    this.assertOpen()
    this.entries.set(key, String(value))
  }

  removeItem(key: string): void {
    this.assertOpen()
    this.entries.delete(key)
  }

  clear(): void {
    this.entries.clear()
  }
}

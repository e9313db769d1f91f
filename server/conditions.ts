/** What a program composes a statement's conditions with; every value travels as a parameter. */
export class Conditions {
  readonly values: unknown[]
  private readonly parts: string[]

  constructor(values: readonly unknown[] = [], parts: readonly string[] = []) {
    this.values = [...values]
    this.parts = [...parts]
  }

  copy(): Conditions {
    return new Conditions(this.values, this.parts)
  }

  /** `?` stands for the value. */
  add(sql: string, value?: unknown): void {
    this.parts.push(value === undefined ? sql : sql.replace('?', this.value(value)))
  }

  value(value: unknown): string {
    this.values.push(value)
    return `$${this.values.length}`
  }

  get where(): string {
    return this.parts.length > 0 ? `where ${this.parts.join(' and ')}` : ''
  }
}

/** What a procedure answers when it is asked for a file instead of a record. */
export class FileAnswer {
  readonly contentType: string
  readonly bytes: Uint8Array<ArrayBuffer>

  constructor(contentType: string, bytes: Buffer) {
    this.contentType = contentType
    this.bytes = new Uint8Array(bytes)
  }
}

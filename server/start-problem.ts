/** What keeps the server from starting, in a sentence that also says what to do. It is shown without a trace. */
export class StartProblem extends Error {}

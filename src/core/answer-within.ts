/** What the work answers, or `otherwise` when it takes longer. The work itself goes on. */
export async function answerWithin<Answer>(
  ms: number,
  work: Promise<Answer>,
  otherwise: Answer,
): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<Answer>((resolve) => {
    timer = setTimeout(() => resolve(otherwise), ms)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

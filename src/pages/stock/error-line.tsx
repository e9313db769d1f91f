/** What is wrong with a part of a form that is no single field. */
export const ErrorLine = ({ children }: { children: string | null | undefined | false }) =>
  children ? (
    <p role="alert" className="font-semibold text-danger text-xs">
      {children}
    </p>
  ) : null

import { Badge } from '#src/ui/notice.tsx'

/** On a document that `useSoldHere` names. */
export const SoldHere = () => <Badge tone="primary">سُلّم — بانتظار المزامنة</Badge>

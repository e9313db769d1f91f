import { NoticeBox } from '#src/ui/notice.tsx'

/** Beside the choice of cash: what the till holds belongs to its shift. */
export const CashBoxNotice = () => (
  <NoticeBox icon="info">
    النقد هنا من الصندوق لا من درج الكاشير: نقد الدرج المفتوح يبقى في ورديته، ولا يخرج منه شيء إلا بعد
    إغلاقها.
  </NoticeBox>
)

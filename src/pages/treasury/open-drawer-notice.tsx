import { NoticeBox } from '#src/ui/notice.tsx'

/** Where money leaves a cash box: what lies in a drawer belongs to its shift until that is closed. */
export const OpenDrawerNotice = () => (
  <NoticeBox icon="info">
    نقد الدرج المفتوح يبقى في ورديته: لا يُنقل منه شيء إلى هذه الحسابات إلا بعد إغلاقها.
  </NoticeBox>
)

/*
 * Fills the shared add-on panel with the assistant's title, state and description, and links it to
 * the page at /ai.
 */
import { AddonPanel } from '#src/extensions/addon-panel.tsx'

export default function AiSettingsPanel() {
  return (
    <AddonPanel
      addon="ai"
      icon="auto_awesome"
      title="إضافة المساعد الذكي"
      tone="info"
      ready="مفعّلة وجاهزة"
      page={{ path: '/ai', label: 'فتح المساعد' }}
    >
      مستشار مالي وتشغيلي ذكي مرتبط ببوابة فانتو الآمنة لتحليل المبيعات والمخزون وضريبة القيمة المضافة.
    </AddonPanel>
  )
}

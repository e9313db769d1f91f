/*
 * Fills the shared add-on panel with the title, state and description for WhatsApp messages, and
 * links it to /whatsapp.
 */
import { AddonPanel } from '#src/extensions/addon-panel.tsx'

export default function WhatsAppSettingsPanel() {
  return (
    <AddonPanel
      addon="whatsapp"
      icon="chat"
      title="إضافة فواتير وتنبيهات واتساب"
      tone="success"
      ready="نشطة"
      page={{ path: '/whatsapp', label: 'قوالب واتساب' }}
    >
      إرسال فواتير البيع وتذكيرات الذمم مباشرة عبر واتساب بصيغة الأرقام السعودية والدولية.
    </AddonPanel>
  )
}

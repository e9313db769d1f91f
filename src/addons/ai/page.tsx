/*
 * Shows a chat with the assistant, with ready questions above it and a field below. Both ways of
 * asking go through `ask`, which adds the question to the conversation and sends it with the
 * adviser's details and the messages before it. The answer is added when it arrives. The
 * conversation lives in the page's state alone, while the store's summary is fetched by a query
 * and is simply empty until it is there.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { useAppStore, useTenant } from '#src/core/app-store.ts'
import { useBrand } from '#src/core/brand/brand.ts'
import { useCountry } from '#src/core/current-country.ts'
import { inLanguage } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { useIsOffline } from '#src/core/sync-status.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Badge, OfflineNotice } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Adviser, messagesFor, suggestions } from './conversation.ts'
import { type AiChatMessage, type AiTask, aiChat, storeSummaryForAi } from './gateway.ts'

/** Asks the assistant about the store. The conversation lasts as long as the page is open. */
export default function AiAssistantPage() {
  const api = useApi()
  const country = useCountry()
  const isOffline = useIsOffline()
  const adviser = useAdviser()
  const [conversation, setConversation] = useState<readonly AiChatMessage[]>([])
  const [typed, setTyped] = useState('')
  // Adds to the newest state and not to the one of this render: an answer arrives many renders
  // after its question was sent, and must land behind it.
  const say = (message: AiChatMessage) => setConversation((before) => [...before, message])

  const asking = useAction({
    call: ({ messages, task }: { messages: AiChatMessage[]; task: AiTask }) => aiChat(api, messages, task),
    failure: 'تعذّر الاتصال بالمساعد الذكي',
    // Only an answer is added here. After a failure the question stays in the conversation
    // unanswered, and goes out again among the last six messages of the next one.
    onDone: (content) => say({ role: 'assistant', content }),
  })

  function ask(text: string, task: AiTask): void {
    const question = text.trim()
    // Holds for the form and the suggestions alike. One question at a time keeps each answer
    // directly behind its question.
    if (!question || asking.busy) return
    // Empties the field after a suggestion too, not just after a typed question.
    setTyped('')
    say({ role: 'user', content: question })
    // `conversation` is still the one of this render, without the question that `say` has just
    // added. `messagesFor` puts the question at the end itself, so it goes out once and not twice.
    void asking.run({ messages: messagesFor(adviser, conversation, question), task })
  }

  return (
    <Page className="mx-auto w-full max-w-[920px]">
      <PageHeader title="مساعد فانتو الذكي" actions={<Badge>Powered by Microsoft Azure AI</Badge>} />
      {isOffline && (
        <OfflineNotice>
          يحتاج المساعد الذكي إلى اتصال بالإنترنت للوصول إلى بوابة الذكاء الاصطناعي.
        </OfflineNotice>
      )}
      <div className="flex flex-wrap gap-2">
        {suggestions(country).map(({ icon, label, task, question }) => (
          <Button
            key={label}
            size="sm"
            icon={icon}
            disabled={asking.busy}
            onClick={() => ask(inLanguage(question), task)}
          >
            {label}
          </Button>
        ))}
      </div>
      <Conversation messages={conversation} />
      <form
        className="sticky bottom-0 z-1 -mb-1 flex gap-2 bg-background pb-1 max-md:pt-1"
        onSubmit={(event) => {
          // Without this the browser would submit the form and reload the page, and the
          // conversation would be lost.
          event.preventDefault()
          // Typed questions always go out as the deep task; only a suggestion can choose 'chat'.
          ask(typed, 'accounting_deep')
        }}
      >
        <TextField
          className="flex-1"
          aria-label="سؤالك"
          placeholder="اكتب سؤالك المحاسبي أو المخزني هنا..."
          autoComplete="off"
          maxLength={longestQuestion}
          value={typed}
          // Not disabled: it keeps the cursor for the next question.
          readOnly={asking.busy}
          onChange={(event) => setTyped(event.target.value)}
        />
        <Button type="submit" variant="primary" icon="send" loading={asking.busy} disabled={!typed.trim()}>
          إرسال
        </Button>
      </form>
    </Page>
  )
}

/** Characters. The server refuses far longer ones, and with them every question that follows in the conversation. */
const longestQuestion = 4000

/**
 * Gathers what the instructions say about the store. It is read again on each render, so a
 * question carries the summary as it stands when it is asked.
 */
function useAdviser(): Adviser {
  const api = useApi()
  const brand = useBrand().name
  const country = useCountry().nameAr
  const currency = useAppStore((state) => state.currency.code)
  const settings = useAppStore((state) => state.settings)
  const business = storeSetting('business_name', settings, useTenant() ?? undefined)
  const summary = useQuery({
    queryKey: ['ai_store_summary'],
    // Each read inside falls back to zero or an empty list, so one that fails shows up as 0 in the
    // sentence and doesn't fail the query.
    queryFn: () => storeSummaryForAi(api),
    staleTime: 0,
  })
  // Asking doesn't wait for the summary: a question sent before it arrives goes out with an empty
  // one.
  return { brand, business, country, currency, summary: summary.data ?? '' }
}

function Conversation({ messages }: { messages: readonly AiChatMessage[] }) {
  // Every message gets this same ref. React sets it when an item is mounted, and only new messages
  // mount, so it points at the last one. It is null while the conversation is empty.
  const endRef = useRef<HTMLLIElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new message comes into view
  useEffect(() => {
    // 'nearest' scrolls no further than needed, and not at all when the message is already in full
    // view.
    endRef.current?.scrollIntoView({ block: 'nearest' })
  }, [messages.length])
  return (
    <section className="fills card flex flex-1 flex-col overflow-y-auto p-4 max-md:min-h-72">
      {messages.length === 0 && <Welcome />}
      <ol role="log" aria-label="المحادثة" className="flex flex-col gap-3">
        {messages.map(({ role, content }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a conversation only grows at its end
          <li key={index} ref={endRef} className={bubbleClass(role === 'user')}>
            <p className="mb-1 flex items-center gap-1.5 font-bold text-secondary text-xs">
              <Icon name={role === 'user' ? 'person' : 'auto_awesome'} size={14} />
              <span>{role === 'user' ? 'أنت' : 'مستشار فانتو الذكي (Azure AI)'}</span>
            </p>
            <p translate="no" dir="auto" className="whitespace-pre-line break-words text-sm leading-relaxed">
              {content}
            </p>
          </li>
        ))}
      </ol>
    </section>
  )
}

/**
 * The wide margin is on the start side for questions and on the end side for answers, so the two
 * swap sides with the direction of the writing.
 */
const bubbleClass = (isQuestion: boolean) =>
  classNames(
    // On a phone the question's field lies over the end of the conversation.
    'scroll-mb-20 rounded-xl px-4 py-3 md:scroll-mb-4',
    isQuestion ? 'ms-8 bg-accent-light sm:ms-24' : 'me-8 bg-surface-variant sm:me-24',
  )

function Welcome() {
  // Picks the examples in the text: the Saudi one also names expiry alerts, VAT and ZATCA, the
  // other speaks of stock alerts instead.
  const { isSaudi } = useCountry()
  return (
    <div className="m-auto flex max-w-lg flex-col items-center gap-3 py-6 text-center">
      <span className="flex size-14 items-center justify-center rounded-full bg-accent-light text-primary">
        <Icon name="auto_awesome" size={28} />
      </span>
      <h2 className="font-bold text-lg text-primary-ink">مرحباً بك في مستشار فانتو المحاسبي والمخزني الذكي</h2>
      <p className="text-secondary text-sm">
        {isSaudi
          ? 'اسأل عن أداء المبيعات، صافي الربح، الأصناف الأكثر مبيعاً أو الراكدة، تنبيهات الصلاحية، الذمم المدينة، أو ضريبة القيمة المضافة وزاتكا.'
          : 'اسأل عن أداء المبيعات، صافي الربح، الأصناف الأكثر مبيعاً أو الراكدة، تنبيهات المخزون، والذمم المدينة.'}
      </p>
    </div>
  )
}

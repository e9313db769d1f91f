import { desktopBridge, nativeHardware } from '#src/core/native-shell.ts'
import { serial } from '#src/core/single-flight.ts'

/**
 * The one road by which an HTML document reaches paper: the shell's own printing, or the browser's dialog.
 * Done when the document is handed over or the dialog has closed; fails with a message for the user.
 */
export function printHtmlDocument(
  html: string,
  timeoutMs = 8000,
  jobName = 'Vantu POS Document',
): Promise<void> {
  return printNext(html, timeoutMs, jobName)
}

/** One after the other: a second document would take the first one's place before that is printed. */
const printNext = serial(async (html: string, timeoutMs: number, jobName: string): Promise<void> => {
  const hardware = nativeHardware()
  const desktop = desktopBridge()
  if (hardware?.printHtml) await hardware.printHtml({ html, jobName })
  else if (desktop?.printHtml) await desktop.printHtml(html, jobName)
  else if (isPhoneOrTablet()) await printViaMount(html, timeoutMs)
  else await printInFrame(html, timeoutMs)
})

/** An iPad presents itself as a Mac, but no Mac has a touch screen. */
export function isPhoneOrTablet({ userAgent, platform, maxTouchPoints } = navigator): boolean {
  return /iphone|ipad|ipod|android/i.test(userAgent) || (/^mac/i.test(platform) && maxTouchPoints > 1)
}

const frameId = '__vantu_receipt_print__'

function printInFrame(html: string, timeoutMs: number): Promise<void> {
  document.getElementById(frameId)?.remove()
  const frame = document.createElement('iframe')
  frame.id = frameId
  frame.dataset.printFrame = 'vantu-receipt'
  frame.ariaHidden = 'true'
  frame.style.cssText =
    'position:fixed;left:-9999px;top:0;width:820px;height:640px;border:0;opacity:0;pointer-events:none;z-index:-1'
  document.body.append(frame)

  const page = frame.contentWindow
  if (!page) {
    frame.remove()
    return Promise.reject(new Error('تعذّر فتح حوار الطباعة'))
  }

  return new Promise((resolve, reject) => {
    const listening = new AbortController()
    const { signal } = listening
    let printing = false
    // The frame outlives the print call: browsers read it while their dialog is open.
    const finish = (removeAfterMs: number) => {
      if (signal.aborted) return
      listening.abort()
      clearTimeout(safety)
      setTimeout(() => frame.remove(), removeAfterMs)
      resolve()
    }
    const safety = setTimeout(() => finish(1000), Math.max(800, timeoutMs))

    // The document prints when we say so, and only once.
    page.document.open()
    page.document.write(html.replace(/window\s*\.\s*print\s*\(\s*\)/g, 'void 0'))
    page.document.close()
    page.addEventListener('afterprint', () => finish(1000), { signal })
    window.addEventListener('afterprint', () => finish(1000), { signal })
    window.addEventListener('focus', () => printing && finish(2000), { signal })

    // A picture that can't be had must not keep the document from paper.
    const pictures = [...page.document.images].map((image) => image.decode().catch(() => undefined))
    const complete = Promise.all([page.document.fonts?.ready, ...pictures])
    Promise.race([complete, rest(pictures.length ? 1500 : 450)])
      .then(() => rest(80))
      .then(() => {
        if (signal.aborted) return undefined
        printing = true
        const focused = document.activeElement
        page.focus()
        page.print()
        // Where no dialog asks, the next scan is typed already.
        window.focus()
        if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
        return rest(350).then(() => finish(12_000))
      })
      .catch(() => {
        listening.abort()
        clearTimeout(safety)
        frame.remove()
        reject(new Error('ألغى المتصفح الطباعة أو تعذّر فتح حوار الطباعة'))
      })
  })
}

const mountId = '__vantu_print_mount__'
const printingClass = 'is-printing-doc'

/**
 * Phones print hidden frames badly, so the document takes the page's place while the page is printed. It stands in a shadow
 * tree, since neither's styles are meant for the other.
 */
export function printViaMount(html: string, timeoutMs: number): Promise<void> {
  document.getElementById(mountId)?.remove()
  const { pageStyles, styles, bodyHtml, dir } = splitPrintDocument(html)
  const mount = document.createElement('div')
  mount.id = mountId
  mount.ariaHidden = 'true'
  const style = document.createElement('style')
  style.textContent = `@media screen { #${mountId} { display: none } }
@media print { body.${printingClass} > :not(#${mountId}) { display: none !important } }
${pageStyles}`
  mount.append(style)
  const inside = mount.attachShadow({ mode: 'open' })
  inside.innerHTML = `<style>:host { all: initial; display: block }
${styles}</style><div id="${mountId}" dir="${dir}">${bodyHtml}</div>`
  document.body.append(mount)
  document.body.classList.add(printingClass)

  return new Promise((resolve) => {
    const listening = new AbortController()
    const { signal } = listening
    let printing = false
    const finish = () => {
      if (signal.aborted) return
      listening.abort()
      clearTimeout(safety)
      setTimeout(() => {
        mount.remove()
        if (!document.getElementById(mountId)) document.body.classList.remove(printingClass)
      }, 400)
      resolve()
    }
    const safety = setTimeout(finish, Math.max(2500, timeoutMs))
    window.addEventListener('afterprint', finish, { signal })
    window.addEventListener('focus', () => printing && setTimeout(finish, 600), { signal })
    setTimeout(() => {
      printing = true
      try {
        window.print()
      } catch {
        finish() // Refused: there is nothing to wait for.
      }
    }, 80)
  })
}

/** A document's parts, with what it says of its body said of the mount. */
export function splitPrintDocument(html: string) {
  const all = [...html.matchAll(/<style[^>]*>([\s\S]*?)<\/style>/gi)].map(([, rules]) => rules).join('\n')
  const body = /<body[^>]*>([\s\S]*)<\/body>/i.exec(html)?.[1] ?? html
  return {
    /** What browsers read only beside the page's own: fonts, and the size of the paper. */
    pageStyles: (all.match(ofPage) ?? []).join('\n'),
    styles: all.replace(ofPage, '').replace(/(^|[\s{};])(?:html\s*,?\s*)?body(?=\s*\{)/gi, `$1#${mountId}`),
    bodyHtml: body.replace(/<script[\s\S]*?<\/script>/gi, ''),
    dir: /<html[^>]*\bdir=["']?ltr/i.test(html) ? 'ltr' : 'rtl',
  }
}

const ofPage = /@(?:font-face|page)\b[^{]*\{[^{}]*\}/gi

const rest = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

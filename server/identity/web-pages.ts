// untranslated file: these pages open outside the application, which alone knows the chosen language.
import type { Context } from 'hono'
import { html } from 'hono/html'

/** Asks the person whom the provider has just named whether this sign-in is theirs. */
export function confirmationPage(
  c: Context,
  { action, confirmation, storeName }: { action: string; confirmation: string; storeName: string },
): Response | Promise<Response> {
  return show(
    c,
    'الدخول إلى تطبيق الكاشير',
    html`<p>هل بدأت الآن الدخول إلى «${storeName}» من تطبيق الكاشير على جهازك؟</p>
      <p>إن وصلك هذا الرابط من شخص آخر فأغلق الصفحة: المتابعة تُدخله إلى حسابك.</p>
      <form method="post" action="${action}">
        <input type="hidden" name="confirmation" value="${confirmation}" />
        <button>نعم، تابع الدخول</button>
      </form>`,
  )
}

/** Opens the application again; where nothing opens, the person goes back to it. */
export function returnPage(c: Context, link: string): Response | Promise<Response> {
  c.header('Refresh', `0;url=${link}`)
  const title = link.includes('?oauth_ticket=') ? 'اكتمل الدخول' : 'لم يكتمل الدخول'
  return show(c, title, html`<p>يمكنك العودة إلى التطبيق.</p><a href="${link}">العودة إلى التطبيق</a>`)
}

/** A link that was changed on its way, used before, or left for too long. */
export function refusedPage(c: Context): Response | Promise<Response> {
  c.status(400)
  return show(
    c,
    'لم يكتمل الدخول',
    html`<p>انتهت مهلة هذا الرابط أو أنه غير صالح — ابدأ الدخول من جديد من شاشة الكاشير.</p>`,
  )
}

function show(c: Context, title: string, body: ReturnType<typeof html>): Response | Promise<Response> {
  c.header('Cache-Control', 'no-store')
  c.header(
    'Content-Security-Policy',
    "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
  )
  return c.html(html`<!doctype html>
    <html lang="ar" dir="rtl">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${title}</title>
      <style>
        body {
          max-width: 26rem;
          margin: 15vh auto;
          padding: 1.5rem;
          font: 1.05rem/1.8 system-ui, sans-serif;
          text-align: center;
          color: #12203a;
          background: #f3f7f7;
        }
        button,
        a {
          display: inline-block;
          padding: 0.6rem 1.5rem;
          border: 0;
          border-radius: 0.5rem;
          font: inherit;
          color: #fff;
          background: #12203a;
          text-decoration: none;
        }
      </style>
      <h1>${title}</h1>
      ${body}
    </html>`)
}

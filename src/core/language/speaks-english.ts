/** What an English page tells the service worker, which then keeps the English texts for starts without a line. */
export const speaksEnglish = 'speaks-english'

/** What a user agent says about the page's host: a match, which holds the version, or null. */
export function browser(userAgent: string) {
  const iPad = /iPad.*OS ([\d_]+)/i.exec(userAgent);
  const iPhone = iPad ? null : /iPhone OS ([\d_]+)/i.exec(userAgent);
  const iPod = /iPod.*OS ([\d_]+)/i.exec(userAgent);
  const Android = /Android\s+([\d._]+)/i.exec(userAgent) ?? /Android/i.exec(userAgent);
  const wp = /Windows Phone ([\d.]+)/i.exec(userAgent);
  return {
    iPad,
    iPhone,
    iPod,
    Android,
    wp,
    isIOS: iPad ?? iPhone ?? iPod,
    isMac: /Mac OS/i.exec(userAgent),
    isMobile: Boolean(iPad ?? iPhone ?? wp ?? Android),
    Zyvo: /zyvo\/([\d.]+)/i.exec(userAgent),
    isSpider: /spider|googlebot|bingbot|slurp|duckduckbot|yandexbot/i.test(userAgent),
  };
}

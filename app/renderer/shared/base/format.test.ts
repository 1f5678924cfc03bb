// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { computed } from 'vue';
import { format } from './format';
import { followDays } from './today';

// The clock stands at 15:30 local time on Thursday, 7 March 2019; the month 2 counts from zero.
// Every expected text that depends on now or today rests on this.
beforeEach(() => {
  vi.useFakeTimers();
  vi.setSystemTime(new Date(2019, 2, 7, 15, 30));
});
afterEach(() => vi.useRealTimers());

// One byte below a megabyte rounds up to 1024 KB without changing the unit, and beyond a terabyte
// no larger unit follows. Decimal digits that can't be parsed, like `x`, fall back to two.
describe('format', () => {
  it.each([
    [[0], '0 B'],
    [[0.4], '0 B'],
    [[Number.POSITIVE_INFINITY], '0 B'],
    [[1023], '1023 B'],
    [[1024], '1 KB'],
    [[1536], '1.5 KB'],
    [[1024 ** 2 - 1], '1024 KB'],
    [[1024 ** 3], '1 GB'],
    [[1024 ** 5], '1024 TB'],
    [[1536, 0], '2 KB'],
    [[1536, 'x', false], '1.5 K'],
    [[-1], '-'],
    [['7'], '-'],
  ])('size %j is %s', (args, text) => {
    expect(format.size(...(args as [unknown]))).toBe(text);
  });

  // The 996 milliseconds test `L`: in hundredths they round to 100, which has to be held at 99.
  const morning = new Date(2019, 2, 7, 9, 5, 3, 996);
  // A value of 0 means now, and `HH:MM` holds no digit, so it is taken as the mask. 3 January 2021
  // is a Sunday that still belongs to week 53 of 2020.
  it.each([
    [[morning, 'yyyy-mm-dd HH:MM'], '2019-03-07 09:05'],
    [[morning.getTime()], '2019-03-07 09:05:03'],
    [[Math.floor(morning.getTime() / 1000), 'isoTime'], '09:05:03'],
    [[0, 'isoDate'], '2019-03-07'],
    [['HH:MM'], '15:30'],
    [[new Date(2019, 0, 1, 0, 30), 'shortTime'], '12:30 AM'],
    [[morning, "d/m/yy ddd mmmm dS 'of' L l t y W N"], '7/3/19 Thu March 7th of 99 996 a y 10 4'],
    [[Date.UTC(2020, 11, 31, 23, 59, 1), 'isoUtcDateTime'], '2020-12-31T23:59:01Z'],
    [[Date.UTC(2020, 0, 2), 'GMT:yyyy Zo'], '2020 GMT+0000'],
    [[new Date(2021, 0, 3), 'W'], '53'],
  ])('date %j is %s', (args, text) => {
    expect(format.date(...(args as [Date]))).toBe(text);
  });

  // `9x` holds a digit and so is read as a date, not as a mask.
  it('refuses what is no date', () => {
    expect(() => format.date('9x')).toThrow('Invalid date');
    expect(() => format.prettyDate('x')).toThrow('Invalid date');
  });

  // 5 March 23:59 lies a day and a minute before today's midnight, just too early for 昨天. A day of
  // another year is written without its time, even when the time is asked for.
  it.each([
    [[morning, true], '今天 09:05'],
    [[new Date(2019, 2, 6, 0, 1)], '昨天'],
    [[new Date(2019, 2, 5, 23, 59), true], '03月05日 23:59'],
    [[new Date(2018, 11, 31), true], '2018年12月31日'],
    [[morning, true, true], '2019年03月07日'],
    [[String(morning.getTime())], '今天'],
  ])('prettyDate %j is %s', (args, text) => {
    expect(format.prettyDate(...(args as [Date]))).toBe(text);
  });

  // A computed text is cached until something reactive it has read changes, so the new text shows
  // that the day read inside prettyDate is tracked.
  it('no longer says 今天 the next day, where that is still on show', () => {
    followDays();
    const shown = computed(() => format.prettyDate(morning));
    expect(shown.value).toBe('今天');
    vi.advanceTimersByTime(24 * 60 * 60 * 1000);
    expect(shown.value).toBe('昨天');
  });

  // Fractions of a second are cut, not rounded, and hours may grow past two digits.
  it.each([
    [[59.9], '00:59'],
    [[3599], '59:59'],
    [[3600], '01:00:00'],
    [[360_000], '100:00:00'],
    [[3661, 'hh时mm分ss'], '01时01分01'],
  ])('longTime %j is %s', (args, text) => {
    expect(format.longTime(...(args as [number]))).toBe(text);
  });

  // Rounding comes before grouping, so 999.999 carries over and still gets its separator.
  it.each([
    [[1234567.891], '1,234,567.89'],
    [[-1234.5, 2, '¥'], '¥-1,234.50'],
    [[999.999], '1,000.00'],
    [[1000, 0], '1,000'],
    [[undefined], '0.00'],
  ])('money %j is %s', (args, text) => {
    expect(format.money(...(args as [number]))).toBe(text);
  });

  it('hides the middle of a phone number and writes query texts', () => {
    expect(format.phone(13812345678)).toBe('138****5678');
    expect(format.phone('1381234567')).toBe('1381234567');
    expect(format.param({ a: 'x y', b: 1 }, '&', true)).toBe('a=x%20y&b=1');
    expect(format.param(undefined)).toBe('');
  });

  // `b` is not found although `ab` ends in it, since a name must follow the start or an ampersand.
  // Upper and lower case count as the same.
  it('finds a parameter of the page by its whole name', () => {
    window.location.search = '?ab=1&A.b=2%20x&c=';
    expect(format.query('a.b')).toBe('2%20x');
    expect(format.query('a.b', true)).toBe('2 x');
    expect(format.query('b')).toBeNull();
    expect(format.query('c')).toBe('');
  });
});

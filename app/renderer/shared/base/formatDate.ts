/*
 * Writes dates by replacing the tokens of a mask, and builds the texts for near days on top of
 * that. A value is first made a valid Date or refused; then mask and zone are settled, and each
 * token found is looked up in a table of writers that get local or UTC fields. The near-day text
 * compares the time with today's midnight and comes back to the mask writer for any part in
 * figures. The tables are constant, so calls share no changing state here.
 */
import { today } from './today';

/** A date as text by a mask, and as people say it. */

export type DateLike = Date | number | string | null | undefined;

/**
 * Without a value: now. A number of ten digits counts as seconds, any other as milliseconds. Called
 * with one text that holds no digit, that text is the mask and the time is now. Throws "Invalid date".
 */
export function date(value?: DateLike, mask?: string, utc = false, gmt = false): string {
  // An empty text isn't taken as a mask; it means now, in the default mask. The inner call has a
  // mask, so it goes no deeper.
  if (mask === undefined && typeof value === 'string' && value && !/\d/.test(value)) {
    return date(undefined, value);
  }
  const time = readDate(value);
  let pattern = namedMasks[mask ?? ''] ?? (mask || namedMasks.default!);
  // The prefix must be cut off, or its own `M` and `T` would be replaced as tokens.
  const prefix = /^(UTC|GMT):/.exec(pattern)?.[1];
  if (prefix) pattern = pattern.slice(4);
  const inUtc = utc || Boolean(prefix);
  const zone = gmt || prefix === 'GMT' ? 'GMT' : inUtc ? 'UTC' : undefined;
  // One pass over the mask keeps inserted text from being read again, such as the `d` in Monday. A
  // match without a writer is a quoted text and loses its quotes.
  return pattern.replace(tokenPattern, (token) => {
    const write = tokens[token];
    return write ? String(write(readFields(time, inUtc), time, zone)) : token.slice(1, -1);
  });
}

/** "今天", "昨天" or the day, with the year where it isn't this one; with `hasTime` the time too. */
export function prettyDate(value?: DateLike, hasTime = false, hasFullDate = false): string {
  // A text is taken as a count, so `x` becomes NaN and is refused by readDate.
  const time = readDate(typeof value === 'string' && value ? Number.parseInt(value, 10) : value);
  const midnight = today();
  if (hasFullDate || time.getFullYear() !== new Date(midnight).getFullYear()) {
    return date(time, 'yyyy年mm月dd日');
  }
  const sinceToday = time.getTime() - midnight;
  // Today's midnight is 今天, a millisecond earlier is 昨天, and so is yesterday's midnight itself.
  const day =
    sinceToday >= 0 && sinceToday <= ONE_DAY
      ? '今天'
      : sinceToday >= -ONE_DAY && sinceToday < 0
        ? '昨天'
        : date(time, 'mm月dd日');
  return hasTime ? `${day} ${date(time, 'HH:MM')}` : day;
}

const ONE_DAY = 86_400_000;

/**
 * Case matters: `m` is the month, `M` the minutes. Letters to be kept, like the `T` of ISO texts,
 * stand in quotes.
 */
const namedMasks: Record<string, string> = {
  default: 'yyyy-mm-dd HH:MM:ss',
  isoDateMinute: 'yyyy-mm-dd HH:MM',
  shortDate: 'm/d/yy',
  mediumDate: 'mmm d, yyyy',
  longDate: 'mmmm d, yyyy',
  fullDate: 'dddd, mmmm d, yyyy',
  shortTime: 'h:MM TT',
  mediumTime: 'h:MM:ss TT',
  longTime: 'h:MM:ss TT Z',
  isoDate: 'yyyy-mm-dd',
  isoTime: 'HH:MM:ss',
  isoDateTime: "yyyy-mm-dd'T'HH:MM:sso",
  isoUtcDateTime: "UTC:yyyy-mm-dd'T'HH:MM:ss'Z'",
  expiresHeaderFormat: 'ddd, dd mmm yyyy HH:MM:ss Z',
};

/**
 * Runs match as long as they can, so `dddd` is one token; a single `y` is none and stays.
 */
const tokenPattern = /d{1,4}|m{1,4}|yy(?:yy)?|([HhMsTt])\1?|[LloSZWN]|'[^']*'/g;

/**
 * Month and weekday count from 0, as Date gives them, with Sunday as 0.
 */
interface Fields {
  year: number;
  month: number;
  day: number;
  weekday: number;
  hours: number;
  minutes: number;
  seconds: number;
  milliseconds: number;
  /** Minutes east of UTC. */
  offset: number;
}

type Token = (fields: Fields, time: Date, zone: string | undefined) => string | number;

const dayNames = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const monthNames =
  'January February March April May June July August September October November December'.split(
    ' ',
  );

const tokens: Record<string, Token> = {
  d: ({ day }) => day,
  dd: ({ day }) => pad(day),
  ddd: ({ weekday }) => dayNames[weekday]!.slice(0, 3),
  dddd: ({ weekday }) => dayNames[weekday]!,
  m: ({ month }) => month + 1,
  mm: ({ month }) => pad(month + 1),
  mmm: ({ month }) => monthNames[month]!.slice(0, 3),
  mmmm: ({ month }) => monthNames[month]!,
  yy: ({ year }) => String(year).slice(2),
  yyyy: ({ year }) => year,
  // Both midnight and noon leave 0, which is written as 12.
  h: ({ hours }) => hours % 12 || 12,
  hh: ({ hours }) => pad(hours % 12 || 12),
  H: ({ hours }) => hours,
  HH: ({ hours }) => pad(hours),
  M: ({ minutes }) => minutes,
  MM: ({ minutes }) => pad(minutes),
  s: ({ seconds }) => seconds,
  ss: ({ seconds }) => pad(seconds),
  l: ({ milliseconds }) => pad(milliseconds, 3),
  L: ({ milliseconds }) => pad(Math.min(Math.round(milliseconds / 10), 99)),
  t: ({ hours }) => (hours < 12 ? 'a' : 'p'),
  tt: ({ hours }) => (hours < 12 ? 'am' : 'pm'),
  T: ({ hours }) => (hours < 12 ? 'A' : 'P'),
  TT: ({ hours }) => (hours < 12 ? 'AM' : 'PM'),
  Z: (_fields, time, zone) => zone ?? localZone(time),
  o: ({ offset }) => writeOffset(offset),
  S: ({ day }) => ordinalSuffix(day),
  W: (_fields, time) => isoWeek(time),
  N: (_fields, time) => time.getDay() || 7,
};

function readDate(value: DateLike): Date {
  // NaN is falsy but counts as given, so a failed parse throws instead of passing for now. Null,
  // undefined, 0 and the empty text do mean now.
  const isGiven = Boolean(value) || Number.isNaN(value);
  const time =
    value instanceof Date ? value : isGiven ? new Date(milliseconds(value!)) : new Date();
  if (Number.isNaN(time.getTime())) throw new TypeError('Invalid date');
  return time;
}

function milliseconds(value: number | string): number | string {
  return typeof value === 'number' && String(value).length === 10 ? value * 1000 : value;
}

/**
 * getTimezoneOffset counts minutes west of UTC, hence the minus: -480 becomes 480, written
 * `+0800`.
 */
function readFields(time: Date, utc: boolean): Fields {
  return utc
    ? {
        year: time.getUTCFullYear(),
        month: time.getUTCMonth(),
        day: time.getUTCDate(),
        weekday: time.getUTCDay(),
        hours: time.getUTCHours(),
        minutes: time.getUTCMinutes(),
        seconds: time.getUTCSeconds(),
        milliseconds: time.getUTCMilliseconds(),
        offset: 0,
      }
    : {
        year: time.getFullYear(),
        month: time.getMonth(),
        day: time.getDate(),
        weekday: time.getDay(),
        hours: time.getHours(),
        minutes: time.getMinutes(),
        seconds: time.getSeconds(),
        milliseconds: time.getMilliseconds(),
        offset: -time.getTimezoneOffset(),
      };
}

export function pad(value: number, width = 2): string {
  return String(value).padStart(width, '0');
}

/**
 * The last match wins: a closing `(Eastern Standard Time)` beats `GMT-0500` and shrinks to its
 * capitals, `EST`. For a name the pattern doesn't know, the GMT part remains.
 */
function localZone(time: Date): string {
  const zones = String(time).match(
    /\b(?:[PMCEA][SDP]T|(?:Pacific|Mountain|Central|Eastern|Atlantic) (?:Standard|Daylight|Prevailing) Time|(?:GMT|UTC)(?:[-+]\d{4})?)\b/g,
  );
  return (zones?.at(-1) ?? '').replace(/[^-+\dA-Z]/g, '');
}

/**
 * Splitting the absolute value keeps the rounding right: -210 gives `-0330`, where the floor of
 * -3.5 would give 4 hours.
 */
function writeOffset(minutes: number): string {
  const size = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${pad(Math.floor(size / 60))}${pad(size % 60)}`;
}

/**
 * 11 to 13 are taken out first, so 13 gets `th` while 23 gets `rd`; last digits above 3 find
 * nothing and get `th` too.
 */
function ordinalSuffix(day: number): string {
  const isTeen = day > 10 && day < 14;
  return (isTeen ? undefined : ['th', 'st', 'nd', 'rd'][day % 10]) ?? 'th';
}

/** The week that holds the date's Thursday, counted within that Thursday's year. */
function isoWeek(time: Date): number {
  const thursday = new Date(time.getFullYear(), time.getMonth(), time.getDate());
  // Sunday counts as 7, so 3 January 2021 moves to day 3 + 4 - 7 = 0, which is Thursday, 31
  // December 2020.
  thursday.setDate(thursday.getDate() + 4 - (thursday.getDay() || 7));
  const newYear = new Date(thursday.getFullYear(), 0, 1);
  // Rounding absorbs an hour gained or lost to summer time. For that Thursday 365 days have
  // passed, 52 whole weeks, so the week is 53.
  return 1 + Math.floor(Math.round((thursday.getTime() - newYear.getTime()) / ONE_DAY) / 7);
}

/** How the files of each kind begin, one letter a byte. */
const beginnings = [
  // MP4, QuickTime, 3GP. Some pictures share their container.
  /^.{4}(ftyp(?!avi[fs]|hei|hev|mi[af]|msf|crx)|moov|mdat|free|wide|skip|pnot)/s,
  /^\x1aE\xdf\xa3/, // Matroska, WebM
  /^RIFF.{4}(AVI|CDXA)/s,
  /^(FLV\x01|\.RMF|OggS)/,
  /^0&\xb2u/, // ASF, WMV
  /^\0{2,}\x01[\xba\xb3]/, // MPEG
  /^.{0,191}((G.{187}){4}|(G.{191}){4})/s, // Transport streams, also when cut inside a packet
];
/** So many bytes tell it. */
export const FILM_HEAD = 1024;

/** By its first bytes, a letter each. Most `.ts` files are text. */
export function beginsLikeFilm(head: string): boolean {
  return beginnings.some((beginning) => beginning.test(head));
}

/** No lists of other files, which the tools would open as well. */
const CONTAINERS =
  'mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,flv,asf,mpeg,mpegvideo,mpegts,rm,ogg,mxf,dv,h264';
const MOST_PIXELS = 8192 * 4608;

/** What the system's video tools may open, and the largest frame that they may take. */
export const filmInput = [
  ...['-protocol_whitelist', 'file'],
  ...['-format_whitelist', CONTAINERS],
  ...['-max_pixels', `${MOST_PIXELS}`],
];

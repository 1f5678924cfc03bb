/**
 * Every program and font of the system that is called for, by the Debian package that brings it.
 * `programs` are all needed; `font` is a pattern of `fc-list`; `language` is one of tesseract's.
 */
export const systemPackages = {
  client: [
    { name: 'chromium', use: 'every window', browser: true },
    { name: 'xdg-utils', use: 'opening links and files', programs: ['xdg-open', 'xdg-mime'] },
    {
      name: 'desktop-file-utils',
      use: "opening the client by a web page's link",
      programs: ['update-desktop-database'],
    },
    { name: 'libglib2.0-bin', use: "finding a file's application", programs: ['gio'] },
    { name: 'dbus-bin', use: 'showing a file in its folder', programs: ['dbus-send'] },
    { name: 'coreutils', use: 'reading files on servers', programs: ['head', 'stat'] },
    { name: 'libc-bin', use: 'reading names of files as they are written', programs: ['locale'] },
    { name: 'procps', use: 'finding programs left behind', programs: ['ps'] },
    { name: 'xclip', use: 'pasting local files', programs: ['xclip'] },
    { name: 'ffmpeg', use: 'covers and lengths of videos', programs: ['ffmpeg', 'ffprobe'] },
    { name: 'aria2', use: 'offline downloads of torrents', programs: ['aria2c'] },
    { name: 'tesseract-ocr', use: 'reading text in pictures', programs: ['tesseract'] },
    { name: 'tesseract-ocr-chi-sim', use: 'reading Chinese in pictures', language: 'chi_sim' },
    { name: 'fontconfig', use: 'finding fonts', programs: ['fc-list'] },
    { name: 'fonts-noto-cjk', use: 'Chinese letters', font: ':lang=zh-cn' },
    { name: 'fonts-noto-color-emoji', use: 'emoji', font: ':charset=1f600:color=true' },
  ],
  tests: [
    { name: 'xvfb', use: 'a display that nobody sees', programs: ['Xvfb'] },
    { name: 'pcmanfm', use: 'dropping into a file manager', programs: ['pcmanfm'] },
    { name: 'xdotool', use: 'moving the pointer between programs', programs: ['xdotool'] },
    { name: 'util-linux', use: 'making a disk seem full', programs: ['prlimit'] },
    { name: 'zip', use: 'making archives to open', programs: ['zip'] },
    { name: 'p7zip-full', use: 'making archives to open', programs: ['7z'] },
    { name: 'unzip', use: 'unpacking what was downloaded', programs: ['unzip'] },
  ],
  benchmarks: [
    { name: 'curl', use: 'comparing transfers', programs: ['curl'] },
    { name: 'rclone', use: 'comparing transfers', programs: ['rclone'] },
  ],
};

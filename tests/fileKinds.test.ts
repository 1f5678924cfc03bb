/*
 * Checks that `kindOf` on the web and `fileType` in the client give the same kind for each name,
 * including one without an ending, one in capitals and an unknown ending.
 */
import { expect, it } from 'vitest';
import { kindOf } from '@service/site/fileIcons';
import { fileType } from '@shared/model/fileType';

const endings =
  'doc docx rtf txt text md pages xls xlsx csv numbers ppt pptx key pdf vsd vsdx chm jpg heic raw mp3 ' +
  'wma ram mp4 flv rmvb zip 7z dmg js html plist psd ai svg sketch ttf apk ipa msg torrent exe srt unknown';

it('shows files by the same pictures in the client and on the web', () => {
  const names = ['no ending', 'Letter.PDF', ...endings.split(' ').map((ending) => `a.${ending}`)];
  const inClient = names.map((name) => [name, fileType.getTypeByName(name)]);
  expect(names.map((name) => [name, kindOf(name)])).toEqual(inClient);
});

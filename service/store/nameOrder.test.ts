/*
 * Checks that the byte order of `nameOrder` keys sorts mixed names just as `compareNames` does.
 */
import { expect, it } from 'vitest';
import { compareNames } from '@base/compareNames';
import { nameOrder } from './nameOrder';

const names = [
  '文件2.jpg',
  '文件10.jpg',
  '文件010.png',
  '阿姨',
  '中国',
  'File 9',
  'file 10',
  'Élan',
  'elan 2',
  'zebra',
  '_notes',
  '(1)',
  '2026',
  '10 月',
  'я',
  'あ',
  '한글',
  '工作',
  '工 作',
  'a\u0301b',
];

it('orders names as the clients do', () => {
  const plain = (left: string, right: string) =>
    Buffer.compare(Buffer.from(nameOrder(left)), Buffer.from(nameOrder(right)));
  expect([...names].sort(plain)).toEqual([...names].sort(compareNames));
  // Leading zeros go, so 7 and 007 both become length 001, then 7.
  expect(nameOrder('Report 7')).toBe(nameOrder('rëport 007'));
  expect(nameOrder('😀')).not.toBe('');
});

/*
 * Describes the formatting choices of the rich editor as plain data, so that a button needs no
 * code of its own. Each tool names a format and the value it stands for, and `isApplied` compares
 * that pair with a set of present formats to tell whether the tool is in effect.
 */
import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Bold,
  IndentDecrease,
  IndentIncrease,
  Italic,
  List,
  ListChecks,
  ListOrdered,
  SquareCode,
  Strikethrough,
  Underline,
} from 'lucide-vue-next';
import type { Component } from 'vue';

export type Formats = Record<string, unknown>;

export interface Tool {
  title: string;
  icon: Component;
  format: string;
  value: string | boolean;
}

export const FONT_SIZES = ['14px', '16px', '18px', '20px', '24px', '36px'];
export const TEXT_COLOURS = [
  ['#000000', '#555555', '#777777', '#9b9b9b'],
  ['#b31212', '#cc7700', '#4a8033', '#1d59b3'],
  ['#ff1a1a', '#ffa912', '#26bf54', '#2980ff'],
].flat();
export const MARK_COLOUR = '#fff285';

export const textTools: Tool[] = [
  { title: '加粗', icon: Bold, format: 'bold', value: true },
  { title: '斜体', icon: Italic, format: 'italic', value: true },
  { title: '下划线', icon: Underline, format: 'underline', value: true },
  { title: '删除线', icon: Strikethrough, format: 'strike', value: true },
];

export const lineTools: Tool[] = [
  { title: '有序列表', icon: ListOrdered, format: 'list', value: 'ordered' },
  { title: '无序列表', icon: List, format: 'list', value: 'bullet' },
  { title: '待办清单', icon: ListChecks, format: 'list', value: 'unchecked' },
  { title: '代码块', icon: SquareCode, format: 'code-block', value: true },
];

/**
 * These are steps relative to the present indent, which the editor reports as a number, so
 * `isApplied` is never true for them.
 */
export const indentTools: Tool[] = [
  { title: '减少缩进', icon: IndentDecrease, format: 'indent', value: '-1' },
  { title: '增加缩进', icon: IndentIncrease, format: 'indent', value: '+1' },
];

/**
 * Left is the absence of the format, hence `false` and not a name.
 */
export const alignTools: Tool[] = [
  { title: '左对齐', icon: AlignLeft, format: 'align', value: false },
  { title: '居中对齐', icon: AlignCenter, format: 'align', value: 'center' },
  { title: '右对齐', icon: AlignRight, format: 'align', value: 'right' },
  { title: '两端对齐', icon: AlignJustify, format: 'align', value: 'justify' },
];

/**
 * A boolean value is compared with whether the format is there at all: without `align`, left
 * counts as applied. Other values must match exactly, except that a ticked item, `checked`, still
 * belongs to the `unchecked` tool.
 */
export function isApplied({ format, value }: Tool, formats: Formats): boolean {
  const present = formats[format];
  if (typeof value === 'boolean') return Boolean(present) === value;
  return present === value || (value === 'unchecked' && present === 'checked');
}

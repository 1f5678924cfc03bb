/*
 * Flattens a note record of the service into fields once, in the constructor; from then on getters
 * read and setters write those fields. Where the text comes from depends on the note's type, as
 * Markdown, speech and HTML each have their own place in the record. The text is held twice, as it
 * is now and as it was last taken for saved, and comparing the two tells of edits.
 */
import { shallowReactive } from 'vue';
import type { ItemExtInfo, NoteBasicInfo, NoteItem, NoteSpeech } from '@protocol';
import { HtmlUnEncode } from '../base/escapeHelpers';
import type { FileNode } from './fileNode';

export const NoteType = { article: 1, richText: 2, markdown: 6, speech: 7 } as const;

/** One note. Answers a file node's questions too, for lists that mix both. */
export class NoteNode {
  _id: string;
  _name: string;
  _thumb_url: string;
  _note_type: number;
  _note_subtype: number;
  _note_summary: string;
  _create_time: number;
  _modify_time: number;
  _star_flag: number | undefined;
  _diff_version: number;
  _md5: string;
  _content: string;
  _ori_content: string;
  _article_url: string;
  /** Empty, "saving" or "saved". */
  _status = '';
  _selected = false;
  _has_deleted: boolean;
  _group_id: number;
  _clear_time: number;
  _group_name: string;
  _ext_info: ItemExtInfo;
  _speech_note_info: NoteSpeech | undefined;
  _parent: FileNode | undefined = undefined;

  constructor(note: NoteItem & { ext_info?: ItemExtInfo }) {
    // A record without its basic part still makes a note: its id and name are empty, its type and
    // times are 0, and its content is looked for as HTML.
    const head = note.note_basic_info ?? {};
    const article = note.item_article ?? {};
    this._id = head.note_id ?? '';
    this._name = readName(head);
    this._thumb_url = head.thumb_url ?? '';
    this._note_type = head.note_type ?? 0;
    this._note_subtype = head.note_subtype ?? 0;
    this._note_summary = head.note_summary ?? '';
    this._create_time = head.note_ctime ?? 0;
    this._modify_time = head.note_mtime ?? 0;
    this._star_flag = head.star_flag;
    this._diff_version = head.diff_version ?? 0;
    this._md5 = head.note_md5 ?? '';
    this._has_deleted = Boolean(head.deleted);
    this._group_id = head.group_id ?? 0;
    this._clear_time = head.clear_time ?? 0;
    this._group_name = head.group_name ?? '';
    this._ext_info = note.ext_info ?? {};
    // An empty first address counts as none, so `||` goes on to the raw one where `??` would stop.
    this._article_url = article.note_artcile_url || article.note_raw_url || '';
    // For a note of another type this stays undefined, even if the record carries speech data.
    this._speech_note_info = head.note_type === NoteType.speech ? note.item_speech_note : undefined;
    this._content = readContent(note);
    // Both copies start equal, so a new note is unchanged until `setContent` gives it other text.
    this._ori_content = this._content;
    // `new` yields this proxy and not the bare object, so later setter calls are noticed. It is
    // shallow: a change inside `_ext_info` or `_speech_note_info` goes unnoticed, and they have to
    // be replaced whole.
    return shallowReactive(this);
  }

  isDir(): boolean {
    return false;
  }
  isImage(): boolean {
    return false;
  }
  isVideo(): boolean {
    return false;
  }
  isAudio(): boolean {
    return false;
  }
  isNote(): boolean {
    return true;
  }
  hasDeleted(): boolean {
    return this._has_deleted;
  }
  isStar(): boolean {
    return Boolean(this._star_flag);
  }
  isSelected(): boolean {
    return this._selected;
  }
  /** Edited since it was last saved. */
  isChanged(): boolean {
    // Only the strings count: going from "a" to "ab" and back to "a" ends unchanged. After a save
    // `setOriContent` has to get the saved text, or the note goes on counting as edited.
    return this._content !== this._ori_content;
  }

  getId(): string {
    return this._id;
  }
  getGroupId(): number {
    return this._group_id;
  }
  getGroupName(): string {
    return this._group_name;
  }
  getNoteType(): number {
    return this._note_type;
  }
  getNoteSubType(): number {
    return this._note_subtype;
  }
  getSummary(): string {
    return this._note_summary;
  }
  getThumbUrl(): string {
    return this._thumb_url;
  }
  getName(): string {
    return this._name;
  }
  getCreateTime(): number {
    return this._create_time;
  }
  getModifyTime(): number {
    return this._modify_time;
  }
  getClearTime(): number {
    return this._clear_time;
  }
  getDiffVersion(): number {
    return this._diff_version;
  }
  getNoteMD5(): string {
    return this._md5;
  }
  getParent(): FileNode | undefined {
    return this._parent;
  }
  getContent(): string {
    return this._content;
  }
  getOriContent(): string {
    return this._ori_content;
  }
  getArticleUrl(): string {
    return this._article_url;
  }
  getStatus(): string {
    return this._status;
  }
  getSpeechNoteInfo(): NoteSpeech | undefined {
    return this._speech_note_info;
  }
  getExtInfo(): ItemExtInfo {
    return this._ext_info;
  }
  getPid(): string | undefined {
    // Undefined until `setParent` has been called, as the record names no parent.
    return this._parent?.getId();
  }
  getPdirKey(): string | undefined {
    return this.getPid();
  }
  /** The type name that mixed lists use. */
  getType(): string {
    // Type 7 gives "voice"; any other number, even an unknown one, gives "note".
    return this._note_type === NoteType.speech ? 'voice' : 'note';
  }

  setId(id: string): void {
    this._id = id;
  }
  setSummary(summary: string): void {
    this._note_summary = summary;
  }
  setGroupId(id: number): void {
    this._group_id = id;
  }
  setDeleted(deleted: boolean): void {
    this._has_deleted = deleted;
  }
  setClearTime(time: number): void {
    this._clear_time = time;
  }
  setName(name: string): void {
    // Stored as given, without the decoding that the constructor does, so a Markdown title has to
    // come here already decoded.
    this._name = name;
  }
  setDiffVersion(version: number): void {
    this._diff_version = version;
  }
  setThumbUrl(address: string): void {
    this._thumb_url = address;
  }
  setModifyTime(time: number): void {
    this._modify_time = time;
  }
  setParent(parent: FileNode | undefined): void {
    this._parent = parent;
  }
  setContent(content: string): void {
    // Leaves `_ori_content` alone, which is what makes `isChanged` notice the edit.
    this._content = content;
  }
  setOriContent(content: string): void {
    this._ori_content = content;
  }
  setStatus(status: string): void {
    this._status = status;
  }
  setGroupName(name: string): void {
    this._group_name = name;
  }
  setSpeechNoteInfo(info: NoteSpeech): void {
    this._speech_note_info = info;
  }
  setSelected(selected: boolean): void {
    this._selected = Boolean(selected);
  }
  setArticleUrl(address: string): string {
    this._article_url = address;
    return address;
  }
}

/** Only a Markdown note's title is stored with entities. */
function readName({ note_type, note_title = '' }: NoteBasicInfo): string {
  // A missing title becomes an empty string first, so the decoder is given text in either case.
  return note_type === NoteType.markdown ? HtmlUnEncode(note_title) : note_title;
}

/**
 * The text to show and edit, or an empty string where the record has none.
 */
function readContent(note: NoteItem): string {
  switch (note.note_basic_info?.note_type) {
    case NoteType.markdown:
      return note.item_markdown?.markdown_content || '';
    case NoteType.speech: {
      const frames = note.item_speech_note?.frame_list ?? [];
      // Frames "a" and "b" give "a<br />b". No frames give an empty string, and a frame without
      // text leaves an empty line.
      return frames.map((frame) => frame.speech_text).join('<br />');
    }
    default:
      // Articles, rich text and unknown types end here. An empty HTML text is passed over for the
      // comment on the article.
      return (
        note.item_htmltext?.note_html_content ||
        note.item_article?.note_comment?.note_html_content ||
        ''
      );
  }
}

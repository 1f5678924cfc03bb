/** The arguments of each event. Handlers may replace the first one. */
export interface EditorEvents {
  button_save: [isAuto?: boolean];
  button_checkbox: [];
  button_insert: [];
  /** With false when the text has reached its limit. */
  onchange: [isWithinLimit?: boolean];
  onPaste: [];
  html: [html: string];
  setHtml: [html: string];
  onPasteHtml: [html: string];
  onAfterPaste: [];
  paste_base64: [picture: string];
  resize: [];
}

type Handler<Name extends keyof EditorEvents> = (args: EditorEvents[Name]) => void;

/** Calls the handlers of an event in the order in which they came. */
export class EventMgr {
  private readonly handlers: { [Name in keyof EditorEvents]?: Handler<Name>[] } = {};

  on<Name extends keyof EditorEvents>(name: Name, handler: Handler<Name>): void {
    const handlers = (this.handlers[name] ??= []) as Handler<Name>[];
    handlers.push(handler);
  }

  /** Answers the first argument as the handlers have left it. */
  raise<Name extends keyof EditorEvents>(name: Name, ...args: EditorEvents[Name]) {
    for (const handler of (this.handlers[name] ?? []) as Handler<Name>[]) handler(args);
    return args[0] as EditorEvents[Name][0];
  }
}

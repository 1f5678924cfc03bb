/*
 * Adds a script to each new document of a page, in a world of its own, and keeps the ids of those
 * worlds as they come and go. Through them the script learns whether pasting is held, by a global
 * variable that the page's own scripts don't see.
 */
import { callInPage } from '../page/pageScript';
import { silenceBrowserKeys } from '../page/silenceBrowserKeys';
import type { BrowserPage } from './browser';
import type { Session } from './connection';

const WORLD = 'keys';

/** Which keys the browser may take, in all documents of a page. */
export class BrowserKeys {
  private readonly session: Session;
  private readonly documents = new Set<number>();

  constructor(
    { session }: BrowserPage,
    private isPasteHeld: boolean,
  ) {
    this.session = session;
    session.on<{ context: { id: number; name: string } }>(
      'Runtime.executionContextCreated',
      ({ context: { id, name } }) => {
        // The page's own world and others are reported here too.
        if (name !== WORLD) return;
        this.documents.add(id);
        // A new world lacks the variable, so it needs telling only while pasting is held.
        if (this.isPasteHeld) this.tell(id);
      },
    );
    session.on<{ executionContextId: number }>(
      'Runtime.executionContextDestroyed',
      ({ executionContextId }) => this.documents.delete(executionContextId),
    );
    session.on('Runtime.executionContextsCleared', () => this.documents.clear());
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: callInPage(silenceBrowserKeys),
      worldName: WORLD,
    });
  }

  /** The page still hears that the user wants to paste. */
  holdPaste(isHeld: boolean): void {
    // Kept for documents that are yet to come; those already there are told at once.
    this.isPasteHeld = isHeld;
    this.documents.forEach((document) => this.tell(document));
  }

  private tell(contextId: number): void {
    const expression = `globalThis.isPasteHeld = ${this.isPasteHeld}`;
    this.session.post('Runtime.evaluate', { expression, contextId });
  }
}

/**
 * Keeps the save button's text and its enabled state in step with the saving of a note. The
 * numbers are also the indexes of `texts`, so both must keep the same order.
 */
export const SaveState = {
  STATE_NORMAL: 0,
  STATE_IS_SAVING: 1,
  STATE_SAVE_COMPLETE: 2,
  STATE_SAVE_FAILD: 3,
} as const;

export type SaveState = (typeof SaveState)[keyof typeof SaveState];

const texts = ['保存', '保存中...', '已保存', '未保存'];
const FAILURE_SHOWN = 2000;

/** Shows how the shown note's saving goes. A failure gives way to the next try. */
export class SaveButton {
  private readonly text = document.createElement('p');
  private revert: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly button: HTMLButtonElement) {
    this.text.className = 'editor-ico-save-p';
    button.append(this.text);
    this.show(SaveState.STATE_NORMAL);
  }

  show(state: SaveState): void {
    // Without this, the timer of an earlier failure could turn a later "saving" back to normal.
    clearTimeout(this.revert);
    this.text.textContent = texts[state]!;
    // After a failure the button stays disabled for two seconds, until the timer shows the normal
    // state.
    this.setEnabled(state === SaveState.STATE_NORMAL);
    if (state !== SaveState.STATE_SAVE_FAILD) return;
    this.revert = setTimeout(() => this.show(SaveState.STATE_NORMAL), FAILURE_SHOWN);
  }

  setEnabled(isEnabled: boolean): void {
    this.button.disabled = !isEnabled;
  }
}

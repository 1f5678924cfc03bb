import { emitter } from '@core/emitter';
import { openDialog } from '@shared/ui';

/** Opens a dialog about the current team. It closes when the user is put out of that. */
export const openTeamDialog: typeof openDialog = (dialog, properties, manner) => {
  const opened = openDialog(dialog, properties, manner);
  emitter.on('team:lost', opened.close);
  void opened.answer.then(() => emitter.off('team:lost', opened.close));
  return opened;
};

import { closeOn } from '@core/closeOn';
import { openDialog } from '@shared/ui';

/** Opens a dialog about the current team. It closes when the user is put out of that. */
export const openTeamDialog: typeof openDialog = (dialog, properties, manner) => {
  const opened = openDialog(dialog, properties, manner);
  closeOn('team:lost', opened);
  return opened;
};

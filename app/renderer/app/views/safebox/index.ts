import { placeholderPage } from '../recipe/placeholderPage';

export default { safebox: placeholderPage('保险箱') };

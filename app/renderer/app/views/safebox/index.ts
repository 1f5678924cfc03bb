import { placeholderPage } from '../placeholderPage';

export default { safebox: placeholderPage('保险箱') };

import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('操作记录');

import { placeholderPage } from '../placeholderPage';

export default placeholderPage('操作记录');

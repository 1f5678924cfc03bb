import { placeholderPage } from '../placeholderPage';

export default placeholderPage('全部');

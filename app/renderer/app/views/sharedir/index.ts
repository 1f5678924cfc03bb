import { placeholderPage } from '../placeholderPage';

export default placeholderPage('共享组');

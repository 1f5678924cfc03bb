/** What the main process shows and reports through the main window. */
export { RenderNotice } from './renderNotice';
export { ReportService } from './reportService';

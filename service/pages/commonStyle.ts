/** Scroll bars and pictures of files as in the client's windows, for all pages. */
export const commonStyle = `
.kind { flex: none; width: 28px; height: 28px; background: center / contain no-repeat }
.kind img { display: block; width: 28px; height: 28px; border-radius: 4px; object-fit: cover }
::-webkit-scrollbar { width: 10px; height: 10px }
::-webkit-scrollbar-thumb { min-width: 40px; min-height: 40px; border: 2px solid transparent;
  border-radius: 5px; background: #cfd3dc content-box }
::-webkit-scrollbar-thumb:hover { background-color: #b4bac6 }
`;

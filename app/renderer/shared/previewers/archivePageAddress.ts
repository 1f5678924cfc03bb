/** The service's page that lists an archive, from the address that it gives for any preview. */
export function archivePageAddress(previewAddress: string): string {
  return previewAddress
    .replace('zyvo_previewer.html', 'compress_file_previewer.html')
    .replace('fname=', 'filename=');
}

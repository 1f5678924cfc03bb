/**
 * The picture at that address, ready to be drawn without delay. The browser turns and mirrors it as
 * its EXIF record says, and its natural size is that of the upright picture.
 */
export async function loadPicture(address: string, signal: AbortSignal): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.draggable = false;
  await new Promise((resolve, reject) => {
    picture.onload = resolve;
    picture.onerror = () => reject(new Error('The picture could not be loaded'));
    signal.addEventListener('abort', () => {
      picture.removeAttribute('src');
      reject(new Error('The picture is no longer wanted'));
    });
    picture.src = address;
  });
  // It refuses pictures that are too large to be kept decoded; those can be drawn all the same.
  await picture.decode().catch(() => {});
  return picture;
}

/**
 * Whether the browser can draw the whole picture at that address, as far as can be told. It loads one that was cut
 * off as any other, and leaves the rest empty.
 */
export async function isWholePicture(address: string, signal: AbortSignal): Promise<boolean> {
  const content = await fetch(address, { signal })
    .then((answer) => (answer.ok ? answer.blob() : undefined))
    .catch(() => undefined);
  if (!content) return true;
  return createImageBitmap(content, { resizeWidth: 1 }).then(
    (picture) => (picture.close(), true),
    () => false,
  );
}

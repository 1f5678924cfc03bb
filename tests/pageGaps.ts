/** The pages of unit tests have no layout: nothing lies below anything. */
if (typeof document !== 'undefined') document.elementsFromPoint ??= () => [];

/** Gives the function that brings the focus back to where it is now. In a text the browser alone would forget the caret. */
export function focusedPlace(doc: Document): () => void {
  const element = doc.activeElement as HTMLElement | null;
  const selection = doc.getSelection();
  const range = element?.isContentEditable && selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  return () => {
    if (!element?.isConnected) return;
    element.focus({ preventScroll: true });
    if (!range) return;
    selection!.removeAllRanges();
    selection!.addRange(range);
  };
}

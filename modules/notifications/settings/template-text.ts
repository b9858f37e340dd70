// A notification's text is edited with its placeholders as chips, and kept as "Чек {sum}".
import type { NotificationTemplate, TemplatePlaceholder } from "../../../contracts/notifications";

const PLACEHOLDER = /\{([A-Za-z_]+)\}/g;

function chipOf({ name, label }: TemplatePlaceholder): HTMLElement {
  const chip = Object.assign(document.createElement("span"), { className: "ntpl-tok", textContent: label || name });
  chip.contentEditable = "false";
  chip.dataset.name = name;
  return chip;
}

/** The example values in place of the placeholders; what has none stays as written. */
export function sampleOf(text: string, sample: Readonly<Record<string, string>>): string {
  return text.replace(PLACEHOLDER, (written, name: string) =>
    Object.hasOwn(sample, name) ? `${sample[name]}` : written,
  );
}

export function showText(field: HTMLElement, text: string, { placeholders }: NotificationTemplate): void {
  const parts = text.split(PLACEHOLDER).map((part, index) => {
    if (index % 2 === 0) return part;
    const placeholder = placeholders.find(({ name }) => name === part);
    return placeholder ? chipOf(placeholder) : `{${part}}`;
  });
  field.replaceChildren(...parts.filter((part) => part !== ""));
}

const isBlock = (node: Node) => node instanceof HTMLDivElement || node instanceof HTMLParagraphElement;

/** A browser makes new lines of breaks or of blocks. The break that only holds an empty block open is no line more. */
function written(parent: Node): string {
  let text = "";
  for (const node of parent.childNodes) {
    const { previousSibling: before, nextSibling: after } = node;
    if (before && !(before instanceof HTMLBRElement) && (isBlock(node) || isBlock(before))) text += "\n";
    if (node instanceof HTMLBRElement) text += after || !isBlock(parent) ? "\n" : "";
    else if (node instanceof HTMLElement && node.dataset.name) text += `{${node.dataset.name}}`;
    else text += node instanceof Text ? node.data : written(node);
  }
  return text;
}

/** Without what nobody sees at its ends, as the server keeps it. */
export function textIn(field: Node): string {
  return written(field).replaceAll("\u00A0", " ").trimEnd();
}

/** The chip and a blank go where the caret is, or to the end of a field that has none. */
export function insertChip(field: HTMLElement, placeholder: TemplatePlaceholder): void {
  field.focus();
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const blank = new Text(" ");
  if (range && field.contains(range.commonAncestorContainer)) {
    range.deleteContents();
    range.insertNode(blank);
    range.insertNode(chipOf(placeholder));
  } else {
    field.append(chipOf(placeholder), blank);
  }
  selection?.collapse(blank, 1);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

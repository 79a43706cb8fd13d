/** Kept until the next one: a browser may clear away an element that nobody knows any more. */
let chooser: HTMLInputElement;

/** Lets people pick one file of their computer. */
export function chooseFile(onPicked: (file: File) => void): void {
  chooser = document.createElement("input");
  chooser.type = "file";
  chooser.addEventListener("change", ({ currentTarget }) => {
    const file = (currentTarget as HTMLInputElement).files?.[0];
    if (file) onPicked(file);
  });
  chooser.click();
}

/**
 * The button that saves what stands in the fields around it. While one of them couldn't read what was typed,
 * half a date for instance, it says so and saves nothing: the field tells by its own validity, and waits when
 * this button is pressed.
 */
import Button, { type ButtonProps } from "@mui/material/Button";

interface SaveButtonProps extends ButtonProps {
  onUnreadable(sentence: string): void;
}

export function SaveButton({ onUnreadable, onClick, ...button }: SaveButtonProps) {
  return (
    <Button
      variant="contained"
      {...button}
      type="submit"
      onClick={(event) => {
        const place = event.currentTarget.closest("[role=dialog]") ?? document;
        const fields = [...place.querySelectorAll("input")];
        const unreadable = fields.find(
          (field) => field.validity.customError && field.checkVisibility(),
        );
        if (unreadable) onUnreadable(unreadable.validationMessage);
        else onClick?.(event);
      }}
    />
  );
}

/** Whoever goes on to it from a field hasn't done with the field yet. */
export function isSaveButton(element: Element | null): boolean {
  return element instanceof HTMLButtonElement && element.type === "submit";
}

/**
 * A field that takes only what belongs to its number. The rest of what is typed never shows, but can say
 * that another number was meant. Then saving asks for it until the number is changed.
 */
import type { TextFieldProps } from "@mui/material/TextField";
import { type ClipboardEvent, type FormEvent, useLayoutEffect, useRef, useState } from "react";
import { inSentence } from "../../../../common/text";
import { FormTextField } from "../../../shell/fields/form-field";

interface FilteredFieldProps extends Omit<TextFieldProps, "label" | "value" | "onChange"> {
  label: string;
  value: string;
  onChange(value: string): void;
  /** What it takes of a text. None leaves everything as it was. */
  read(text: string, isTyped: boolean): string | undefined;
  /** Whether these keys mean another number than the one that was read. */
  isMisread(keys: string): boolean;
}

/** The keys are those since somebody came to the field, and what stood there before. */
const plainly = (value: string) => ({ keys: value, taken: value, isMisread: false });

export function FilteredField(props: FilteredFieldProps) {
  const { label, value, onChange, read, isMisread, slotProps, ...field } = props;
  const input = useRef<HTMLInputElement>(null);
  const [last, setLast] = useState(() => plainly(value));

  if (last.taken !== value) setLast(plainly(value));

  useLayoutEffect(() => {
    const called = inSentence(label.replace(/ \(.*/, ""));
    input.current?.setCustomValidity(
      last.isMisread ? `Please enter a valid number for ${called}.` : "",
    );
  }, [last.isMisread, label]);

  /** Whoever pasted over a number meant another one than the one that stays. */
  const refusePaste = () => setLast({ ...last, isMisread: last.isMisread || value !== "" });

  /** Whoever types the same number over it means it, though React calls that no change. */
  const confirm = ({ nativeEvent }: FormEvent) => {
    const isUndone = (nativeEvent as InputEvent).inputType === "historyUndo";
    if (input.current?.value === value && !isUndone) setLast(plainly(value));
  };

  /** The browser would make one number of two cells that were copied from a sheet. */
  const refuseCells = (event: ClipboardEvent) => {
    if (!/[\t\r\n]/.test(event.clipboardData.getData("text").trim())) return;
    event.preventDefault();
    refusePaste();
  };

  return (
    <FormTextField
      {...field}
      label={label}
      inputRef={input}
      value={value}
      onFocusCapture={() => setLast({ ...last, keys: value })}
      onChange={({ target, nativeEvent }) => {
        const { data } = nativeEvent as InputEvent;
        // Who types "Rs.500" begins with a word, and its point is no decimal one.
        if (data === "." && !value && /\p{L}$/u.test(last.keys)) return;
        const isTyped = data?.length === 1;
        const taken = read(target.value, isTyped);
        if (taken === undefined) return refusePaste();
        const goesOn = target.value === value + data;
        const keys = goesOn ? last.keys + data : target.value;
        const isSame = goesOn && taken === value;
        setLast({ keys, taken, isMisread: isMisread(keys) || (isSame && last.isMisread) });
        onChange(taken);
        // The browser puts the caret behind a text that was changed, and the next digit with it.
        const caret =
          read(target.value.slice(0, target.selectionStart ?? 0), isTyped)?.length ?? taken.length;
        if (taken !== target.value) queueMicrotask(() => target.setSelectionRange(caret, caret));
      }}
      slotProps={{
        ...slotProps,
        htmlInput: { ...slotProps?.htmlInput, onInput: confirm, onPaste: refuseCells },
      }}
    />
  );
}

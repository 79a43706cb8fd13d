/**
 * A field that holds several picked things as chips and offers the rest in a menu. Each chip is given
 * back with its own cross, to which Shift+Tab goes on: who comes from the field before wants the menu.
 */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Chip from "@mui/material/Chip";
import FormControl from "@mui/material/FormControl";
import FormHelperText from "@mui/material/FormHelperText";
import IconButton from "@mui/material/IconButton";
import type { InputBaseComponentProps } from "@mui/material/InputBase";
import InputLabel from "@mui/material/InputLabel";
import Menu from "@mui/material/Menu";
import OutlinedInput from "@mui/material/OutlinedInput";
import {
  type ComponentType,
  type ReactNode,
  type Ref,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { MinimalistIcon } from "../icons";
import { fieldLook, placeholderLook } from "./form-field";
import { ChipLabelWithPrimary } from "./primary-badge";

interface ChipsFieldProps {
  label: string;
  /** The ids of what is picked, in that order. */
  value: readonly number[];
  nameOf(id: number): string;
  onChange(ids: number[]): void;
  /** Marks the first one. */
  markPrimary: boolean;
  emptyHint: string;
  helperText?: ReactNode;
  disabled?: boolean;
  readOnly?: boolean;
  required?: boolean;
  /** Nothing more can be picked. */
  isFull?: boolean;
  maxMenuHeight?: number;
  /** The entries of the menu. */
  children(closeMenu: () => void): ReactNode;
}

export function ChipsField(props: ChipsFieldProps) {
  const { label, value, nameOf, emptyHint, helperText, disabled, readOnly, required } = props;
  const [isOpen, setOpen] = useState(false);
  const field = useRef<HTMLDivElement>(null);
  const opener = useRef<HTMLButtonElement>(null);
  const hasRemoved = useRef(false);
  const [hasFocus, setFocus] = useState(false);
  const isFixed = Boolean(disabled || readOnly);
  const canOpen = !isFixed && !props.isFull;
  const labelId = useId();
  const valueId = useId();

  // A cross goes with its chip, and the keyboard must stay somewhere.
  useLayoutEffect(() => {
    if (hasRemoved.current) opener.current?.focus();
    hasRemoved.current = false;
  });

  return (
    <FormControl
      fullWidth
      size="small"
      disabled={disabled}
      required={required}
      onFocus={() => setFocus(true)}
      onBlur={() => setFocus(false)}
      sx={fieldLook}
    >
      <InputLabel id={labelId} shrink>
        {label}
      </InputLabel>
      <OutlinedInput
        ref={field}
        notched
        label={label}
        onClick={() => canOpen && setOpen(true)}
        startAdornment={value.map((id, at) => (
          <PickedChip
            key={id}
            name={nameOf(id)}
            isPrimary={props.markPrimary && at === 0}
            isFixed={isFixed}
            isDisabled={Boolean(disabled)}
            isPassed={canOpen && !hasFocus}
            onRemove={() => {
              hasRemoved.current = true;
              props.onChange(value.filter((picked) => picked !== id));
            }}
          />
        ))}
        inputComponent={Opener as ComponentType<InputBaseComponentProps>}
        inputRef={opener}
        slotProps={{
          input: {
            canOpen,
            isOpen,
            describedBy: `${labelId} ${valueId}`,
            children: (
              <span id={valueId} style={{ ...placeholderLook, marginLeft: 4 }}>
                {value.length === 0 && emptyHint}
              </span>
            ),
          } as object,
        }}
        sx={[
          {
            flexWrap: "wrap",
            gap: 0.5,
            py: 0.75,
            pl: 1.25,
            pr: `${ARROW_ROOM}px`,
            cursor: canOpen ? "pointer" : "default",
          },
          Boolean(readOnly) && { pointerEvents: "none" },
        ]}
      />
      {helperText && <FormHelperText>{helperText}</FormHelperText>}
      <Menu
        open={isOpen}
        anchorEl={() => field.current}
        onClose={() => setOpen(false)}
        slotProps={{
          list: { "aria-labelledby": labelId },
          paper: {
            sx: {
              mt: 0.5,
              maxHeight: props.maxMenuHeight ?? 320,
              width: field.current?.offsetWidth,
            },
          },
        }}
      >
        {props.children(() => setOpen(false))}
      </Menu>
    </FormControl>
  );
}

/** Kept free at the end of each line, in pixels. */
const ARROW_ROOM = 42;

interface OpenerProps {
  canOpen: boolean;
  isOpen: boolean;
  describedBy: string;
  children: ReactNode;
  /** The kit's own, among others that only a text field has. */
  ref?: Ref<HTMLButtonElement>;
  onFocus?(): void;
  onBlur?(): void;
}

/** Takes the rest of the field. Its click reaches the field, which opens the menu. */
function Opener({ canOpen, isOpen, describedBy, children, ...rest }: OpenerProps) {
  const { ref, onFocus, onBlur } = rest;
  return (
    <ButtonBase
      ref={ref}
      disabled={!canOpen}
      disableRipple
      aria-haspopup="menu"
      aria-expanded={isOpen}
      aria-labelledby={describedBy}
      onFocus={onFocus}
      onBlur={onBlur}
      sx={{
        // At least as wide as the room that the chips leave it, so a full line has the arrow, too.
        flex: "1 1 0",
        minWidth: 28,
        mr: `${10 - ARROW_ROOM}px`,
        minHeight: 28,
        justifyContent: "flex-start",
        fontFamily: "inherit",
        // The field around it shows the focus.
        "&.Mui-focusVisible, &:focus-visible": { outline: "none" },
      }}
    >
      {children}
      {canOpen && (
        <Box component="span" sx={{ display: "flex", ml: "auto", color: "text.secondary" }}>
          <MinimalistIcon name="chevron-down" size="base" />
        </Box>
      )}
    </ButtonBase>
  );
}

interface PickedChipProps {
  name: string;
  isPrimary: boolean;
  isFixed: boolean;
  isDisabled: boolean;
  isPassed: boolean;
  onRemove(): void;
}

function PickedChip(props: PickedChipProps) {
  const { name, isPrimary, isFixed, isDisabled, isPassed, onRemove } = props;
  const label = (
    <Box component="span" sx={{ display: "flex", alignItems: "center", gap: 0.25 }}>
      <ChipLabelWithPrimary label={name} isPrimary={isPrimary} />
      {!isFixed && (
        <IconButton
          size="small"
          aria-label={`Remove ${name}`}
          tabIndex={isPassed ? -1 : 0}
          onClick={onRemove}
          sx={{ p: 0.625, mr: -1.125, my: -0.5 }}
        >
          <MinimalistIcon name="x" size="sm-xs" />
        </IconButton>
      )}
    </Box>
  );
  return (
    // Only the field around it opens the menu.
    <Box component="span" onClick={(event) => event.stopPropagation()} sx={{ maxWidth: "100%" }}>
      <Chip
        label={label}
        disabled={isDisabled}
        sx={{ height: 28, maxWidth: "100%", cursor: "default" }}
      />
    </Box>
  );
}

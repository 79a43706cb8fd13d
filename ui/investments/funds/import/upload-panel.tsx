/** Takes the PDF and what opens it. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import { alpha, styled, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type DragEvent, useRef } from "react";
import { PasswordField } from "../../../shell/fields/password-field";
import { useFocusAfter } from "../../../shell/focus-return";
import { MinimalistIcon } from "../../../shell/icons";

/**
 * Lets the user choose a PDF, by browsing or by dropping it, and type its password. File and
 * password belong to the caller and come back in as props; the panel itself holds only references
 * to its inputs, for moving the focus. Both ways of choosing run through one function, which
 * reports the file and then moves on to the password. While there is a file, its name and size
 * with a remove button take the place of the drop area, and the password field stays throughout.
 */
interface UploadPanelProps {
  file: File | null;
  onChoose(file: File): void;
  onRemove(): void;
  password: string;
  onPassword(password: string): void;
}

export function UploadPanel(props: UploadPanelProps) {
  const { file, onChoose, onRemove, password, onPassword } = props;
  const passwordField = useRef<HTMLInputElement>(null);
  // The file input exists only while no file is chosen, so the hook is told whether there is one
  // and its ref goes to that input.
  const fileInput = useFocusAfter<HTMLInputElement>(Boolean(file));

  // Takes the first file and ignores others dropped with it. The list can be empty, for instance
  // when text is dropped instead of a file, and then the current choice stays as it was.
  const choose = (files: FileList | null) => {
    if (!files?.[0]) return;
    onChoose(files[0]);
    // Works right away because the password field is mounted with or without a file, so its ref is
    // already set.
    passwordField.current?.focus();
  };
  // Without preventDefault the browser would handle the drop itself, typically by opening the file
  // in place of the app. The drag-over handler prevents the default too, as otherwise the area
  // wouldn't count as a drop target and no drop event would come.
  const drop = (event: DragEvent) => {
    event.preventDefault();
    choose(event.dataTransfer.files);
  };

  // The column's minimum of 0 lets it become narrower than its content, so a long file name is cut
  // with an ellipsis and doesn't widen the panel. The size is given in units of 1024 × 1024 bytes:
  // 1572864 bytes show as "1.50 MB".
  return (
    <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 3 }}>
      {file ? (
        <Box sx={chosenFile}>
          <MinimalistIcon name="file-text" size="lg" />
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <Typography noWrap title={file.name} sx={{ fontWeight: 500 }}>
              {file.name}
            </Typography>
            <Typography variant="body2">{(file.size / 1024 / 1024).toFixed(2)} MB</Typography>
          </Box>
          <IconButton aria-label="Remove file" onClick={onRemove}>
            <MinimalistIcon name="x" size="base" />
          </IconButton>
        </Box>
      ) : (
        <UploadArea onDragOver={(event) => event.preventDefault()} onDrop={drop}>
          <input
            ref={fileInput}
            type="file"
            accept=".pdf"
            onChange={(event) => choose(event.target.files)}
          />
          <MinimalistIcon name="upload" size="xl" />
          <Typography sx={{ mt: 1 }}>Drop your statement here or click to browse</Typography>
          <Typography variant="body2">PDF only</Typography>
        </UploadArea>
      )}
      <PasswordField
        inputRef={passwordField}
        label="PDF Password"
        helperText="CAMS protects the PDF with the password you entered in their portal. Use the same password here."
        autoComplete="off"
        // After a failure it is mostly the password that has to be mended.
        autoFocus={Boolean(file)}
        value={password}
        onChange={onPassword}
      />
    </Box>
  );
}

/** The whole area is the label of its input, which stays there for the keyboard. */
const UploadArea = styled("label")(({ theme }) => ({
  position: "relative",
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  justifyContent: "center",
  minHeight: 140,
  padding: theme.spacing(2),
  border: `2px dashed ${theme.palette.primary.main}`,
  borderRadius: theme.custom.borderRadius.lg,
  backgroundColor: alpha(theme.palette.primary.main, 0.04),
  color: theme.palette.primary.main,
  textAlign: "center",
  cursor: "pointer",
  "&:hover": { backgroundColor: theme.palette.surface.hover },
  "& input": { position: "absolute", inset: 0, opacity: 0, pointerEvents: "none" },
  "&:has(input:focus-visible)": {
    outline: `2px solid ${theme.custom.config.colors.border.focus}`,
    outlineOffset: 2,
  },
}));

/**
 * Has the same minimum height and padding as the drop area it replaces, so the password field
 * below hardly moves when a file is chosen or removed.
 */
const chosenFile = ({ palette, custom }: Theme) => ({
  display: "flex",
  alignItems: "center",
  gap: 1.5,
  minHeight: 140,
  p: 2,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
  backgroundColor: palette.surface.disabled,
});

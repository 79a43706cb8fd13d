/** Sets the states of a control side by side, each under its name. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { type ReactNode, useState } from "react";

export function States({ children }: { children: ReactNode }) {
  return (
    <Box
      sx={{
        display: "grid",
        gridTemplateColumns: "repeat(auto-fill, minmax(min(340px, 100%), 1fr))",
        gap: 3,
        alignItems: "start",
      }}
    >
      {children}
    </Box>
  );
}

export function State({ name, children }: { name: string; children: ReactNode }) {
  return (
    <Box component="section" aria-label={name} sx={{ minWidth: 0 }}>
      <Typography variant="caption" component="h3" sx={{ mb: 1.25 }}>
        {name}
      </Typography>
      <Box sx={{ display: "grid", gap: 2 }}>{children}</Box>
    </Box>
  );
}

/** Keeps what a control without a state of its own is given. */
export function Kept<Value>(props: {
  initial: Value;
  children(value: Value, setValue: (value: Value) => void): ReactNode;
}) {
  const [value, setValue] = useState(props.initial);
  return props.children(value, setValue);
}

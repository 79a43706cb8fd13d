/** The look that all steps share: a heading, a sentence about it, and what there is to do. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useRef } from "react";

interface StepPageProps {
  title: string;
  subhead?: ReactNode;
  error?: string | null;
  children: ReactNode;
}

export function StepPage({ title, subhead, error, children }: StepPageProps) {
  const page = useRef<HTMLElement>(null);
  const heading = useRef<HTMLHeadingElement>(null);

  // Whoever uses the keyboard or a screen reader begins each step at its top.
  useEffect(() => {
    if (!page.current?.contains(document.activeElement)) heading.current?.focus();
  }, []);

  return (
    <Box component="section" ref={page}>
      <Typography
        ref={heading}
        tabIndex={-1}
        variant="h2"
        component="h1"
        sx={{ outline: "none", textWrap: "balance" }}
      >
        {title}
      </Typography>
      {subhead && <Typography sx={{ mt: 1, color: "text.secondary" }}>{subhead}</Typography>}
      {error && (
        <Alert severity="error" sx={{ mt: 3 }}>
          {error}
        </Alert>
      )}
      <Box sx={{ mt: 4 }}>{children}</Box>
    </Box>
  );
}

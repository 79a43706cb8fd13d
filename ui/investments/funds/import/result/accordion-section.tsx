/** A part of the result that opens when somebody wants to know more. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Collapse from "@mui/material/Collapse";
import type { Theme } from "@mui/material/styles";
import { type ReactNode, useId, useState } from "react";
import { MinimalistIcon } from "../../../../shell/icons";

/**
 * Shows a titled, counted heading that folds its content open and shut. The open state lives in
 * each instance, starts closed and is flipped by the heading's button, which also announces it to
 * assistive technology. The content is mounted on the first opening and stays mounted afterwards,
 * so state inside it survives closing.
 */
interface AccordionSectionProps {
  title: string;
  /** Without anything in it there is no section. */
  count: number;
  children: ReactNode;
}

export function AccordionSection({ title, count, children }: AccordionSectionProps) {
  const [isOpen, setOpen] = useState(false);
  // Ties the button's aria-controls to the content it opens. A generated id keeps several sections
  // on one page from clashing.
  const contentId = useId();
  // This has to come after the hooks. If it returned earlier, a count going from 0 to 3 would
  // change how many hooks run between renders, which React rejects.
  if (count === 0) return null;
  return (
    <Box component="section" sx={section}>
      <h3 style={{ margin: 0 }}>
        <ButtonBase
          disableRipple
          aria-expanded={isOpen}
          aria-controls={contentId}
          onClick={() => setOpen(!isOpen)}
          sx={header}
        >
          {title} ({count})
          <MinimalistIcon name={isOpen ? "chevron-up" : "chevron-down"} size="base" />
        </ButtonBase>
      </h3>
      <Collapse id={contentId} in={isOpen} mountOnEnter>
        <Box sx={{ px: 1, pb: 1.5 }}>{children}</Box>
      </Collapse>
    </Box>
  );
}

/**
 * The line separates a section from what follows it, so the last child of the container goes
 * without one.
 */
const section = ({ palette }: Theme) => ({
  "&:not(:last-child)": { borderBottom: `1px solid ${palette.divider}` },
});

const header = ({ palette, typography }: Theme) => ({
  display: "flex",
  justifyContent: "space-between",
  width: "100%",
  px: 1,
  py: 1.5,
  fontFamily: "inherit",
  fontSize: typography.body2.fontSize,
  fontWeight: 500,
  "&:hover": { backgroundColor: palette.surface.hover },
});

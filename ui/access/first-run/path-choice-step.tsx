/** Asks whether the household begins anew or has a vault already. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ButtonBase from "@mui/material/ButtonBase";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type { OnboardingPath } from "../../../common/records/onboarding";
import { track } from "../../shell/analytics";
import { MinimalistIcon } from "../../shell/icons";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";

type Path = NonNullable<OnboardingPath>;

const OPTIONS: { path: Path; title: string; description: string }[] = [
  {
    path: "new",
    title: "I'm new to Zelvanti",
    description: "Create a new private vault on this device",
  },
  {
    path: "restore",
    title: "I already have Zelvanti",
    description:
      "Use your existing Zelvanti here. Changes automatically sync across all your devices.",
  },
];

interface PathChoiceStepProps extends OnboardingStepProps<Path> {
  initialHighlight: Path;
  /** Hears of the option under the pointer or the focus. */
  onPathPreview(path: Path): void;
}

export function PathChoiceStep(props: PathChoiceStepProps) {
  const { initialHighlight, onSubmit, onBack, onPathPreview, loading, error } = props;
  const [highlighted, setHighlighted] = useState<OnboardingPath>(initialHighlight);
  const highlight = (path: Path) => {
    setHighlighted(path);
    onPathPreview(path);
  };
  const choose = (path: Path) => {
    track("onboarding_path_selected", { path });
    return onSubmit(path);
  };
  return (
    <StepPage
      title="Do you already have Zelvanti?"
      subhead="Choose how to set up Zelvanti on this device."
      error={error}
    >
      <Box sx={{ display: "grid", gap: 2 }}>
        {OPTIONS.map(({ path, title, description }) => (
          <ButtonBase
            key={path}
            disabled={loading}
            onClick={() => choose(path)}
            onPointerEnter={() => highlight(path)}
            onPointerLeave={() => setHighlighted(null)}
            onFocus={() => highlight(path)}
            onBlur={() => setHighlighted(null)}
            sx={[option, path === highlighted && highlightedOption]}
          >
            <Box sx={{ flex: 1 }}>
              <Typography variant="h5" component="span" sx={{ display: "block", color: "inherit" }}>
                {title}
              </Typography>
              <Typography variant="body2" component="span" sx={{ color: "inherit", opacity: 0.95 }}>
                {description}
              </Typography>
            </Box>
            <Box sx={{ width: 16, height: 16 }}>
              {path === highlighted && !loading && <MinimalistIcon name="arrow-right" size="sm" />}
            </Box>
          </ButtonBase>
        ))}
      </Box>
      <Button variant="outlined" size="large" disabled={loading} onClick={onBack} sx={{ mt: 4 }}>
        Back
      </Button>
    </StepPage>
  );
}

const highlightedOption = {
  color: "primary.contrastText",
  backgroundColor: "primary.main",
  borderColor: "primary.main",
};

const option = ({ palette, custom, transitions }: Theme) => ({
  gap: 2,
  px: 3,
  py: 2.5,
  textAlign: "left",
  color: palette.text.primary,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.xl,
  transition: transitions.create(["background-color", "color", "border-color"], { duration: 150 }),
});

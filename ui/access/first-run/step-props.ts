/** What the wizard gives to the screen of its current step. */
export interface OnboardingStepProps<Result = void> {
  /** The step is done, with what it found out. Settles when the wizard has dealt with it. */
  onSubmit(result: Result): Promise<void>;
  /** Absent where there is no way back. */
  onBack?(): Promise<void>;
  /** The wizard is at work. */
  loading: boolean;
  /** Why the last thing that the user asked of the wizard failed. */
  error: string | null;
}

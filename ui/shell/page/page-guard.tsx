/** Stands in for a page that can't be drawn or loaded; without it the whole window would stay empty. */
import { Component, type ReactNode } from "react";
import { logger } from "../bridge/logger";
import { PAGE_TITLE_ID } from "../frame/layout";
import { EmptyState } from "./empty-state";
import { PageContainer } from "./page-container";

interface PageGuardProps {
  /** Where the window is: another address is another chance. */
  address?: string;
  children: ReactNode;
}

interface PageGuardState {
  address?: string;
  hasFailed: boolean;
}

export class PageGuard extends Component<PageGuardProps, PageGuardState> {
  override state: PageGuardState = { address: this.props.address, hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  static getDerivedStateFromProps({ address }: PageGuardProps, state: PageGuardState) {
    return address === state.address ? null : { address, hasFailed: false };
  }

  override componentDidCatch(error: unknown) {
    logger.error("PageGuard: page could not be shown", error);
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <PageContainer>
        <EmptyState
          headline={<span id={PAGE_TITLE_ID}>This page can't be shown</span>}
          description="Please try again, or contact support if this continues."
          buttonText="Try again"
          onButtonClick={() => window.location.reload()}
        />
      </PageContainer>
    );
  }
}

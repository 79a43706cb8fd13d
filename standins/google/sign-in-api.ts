/** Google's sign-in: the consent page's way back to the application, and the token endpoint. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { answerJson, readBody } from "../controls";
import { type Accounts, SCOPES, type TokenAnswer } from "./accounts";
import { consentPage, refusalPage } from "./consent-page";
import { Refusal, type Step, type Steps } from "./steps";

/** The sign-in client that this Google knows; the application is given the same as settings. */
export const CLIENT = { id: "zelvanti-desktop.apps.example", secret: "stand-in-client-secret" };

/**
 * Answers the two halves of an OAuth sign-in with a code. The consent half checks the query, shows
 * a page, and turns the posted form into a redirect that carries a code or a cancellation. The
 * token half trades that code, or a refresh token, for what the shared accounts answer. Token
 * requests run through the shared steps, so a test can refuse, delay or hold them; consent
 * requests don't.
 */
export class SignInApi {
  constructor(
    private readonly accounts: Accounts,
    private readonly steps: Steps,
  ) {}

  /**
   * The query is checked on the POST too, so a bad one gets the refusal page with 400 whatever the
   * method.
   */
  async consent(query: URLSearchParams, request: IncomingMessage, response: ServerResponse) {
    const wrong = whatIsWrongWith(query);
    if (wrong || request.method !== "POST") {
      response.writeHead(wrong ? 400 : 200, { "Content-Type": "text/html; charset=utf-8" });
      response.end(wrong ? refusalPage(wrong) : consentPage(this.accounts.all(), query));
      return;
    }
    const form = new URLSearchParams((await readBody(request)).toString("utf8"));
    response.writeHead(302, { Location: this.wayBack(query, form) }).end();
  }

  async tokens(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const form = new URLSearchParams((await readBody(request)).toString("utf8"));
    const refreshing = form.get("grant_type") === "refresh_token";
    // The email is null because the form doesn't name the account, so a trouble or hold that asks
    // for an email doesn't match this step.
    const step: Step = { operation: refreshing ? "refresh" : "token", email: null, name: null };
    try {
      // The exchange is passed as work: a trouble on arrival leaves the code unredeemed, while a
      // landed one strikes after the exchange has happened.
      answerJson(response, 200, await this.steps.through(step, () => this.exchange(form)));
    } catch (error) {
      // A dropped connection is no Refusal and goes on to the caller, since it must not become a
      // JSON answer.
      if (!(error instanceof Refusal)) throw error;
      const { status, reason, message } = error;
      answerJson(response, status, { error: reason, error_description: message });
    }
  }

  private wayBack(query: URLSearchParams, form: URLSearchParams): string {
    const redirectUri = query.get("redirect_uri") ?? "";
    // Parsing relies on the earlier check that the address is absolute; an empty one would throw
    // here.
    const back = new URL(redirectUri);
    back.searchParams.set("state", query.get("state") ?? "");
    if (form.get("answer") === "cancel") back.searchParams.set("error", "access_denied");
    else {
      // An empty field counts as not given, hence || and not ??.
      const { email } = this.accounts.of(
        form.get("email") || form.get("other") || "guest@example.com",
      );
      // A scope that SCOPES doesn't list, or lists without another wording, is passed on as it was
      // sent.
      const scopes = form.getAll("scope").map((scope) => SCOPES[scope]?.answered ?? scope);
      const challenge = query.get("code_challenge") ?? "";
      // The redirect address and challenge are stored with the code, because redeeming it hands
      // over the address again and the verifier.
      back.searchParams.set(
        "code",
        this.accounts.makeCode({ grant: { email, scopes }, redirectUri, challenge }),
      );
    }
    return back.href;
  }

  private exchange(form: URLSearchParams): TokenAnswer {
    const field = (name: string) => form.get(name) ?? "";
    // Checked before the accounts are touched, so a wrong client doesn't use up a code.
    if (field("client_id") !== CLIENT.id || field("client_secret") !== CLIENT.secret)
      throw new Refusal(401, "invalid_client", "The OAuth client was not found.");
    const answer =
      field("grant_type") === "refresh_token"
        ? this.accounts.refresh(field("refresh_token"))
        : this.accounts.redeem(field("code"), field("redirect_uri"), field("code_verifier"));
    if (!answer) throw new Refusal(400, "invalid_grant", "Bad Request");
    return answer;
  }
}

/** Google refuses to show the page for a request that could not end well. */
function whatIsWrongWith(query: URLSearchParams): string | null {
  if (query.get("client_id") !== CLIENT.id) return "invalid_client";
  if (!/^http:\/\/127\.0\.0\.1:\d+\//.test(query.get("redirect_uri") ?? ""))
    return "redirect_uri_mismatch";
  if (query.get("response_type") !== "code") return "unsupported_response_type";
  if (query.get("code_challenge_method") !== "S256" || !query.get("code_challenge"))
    return "invalid_request";
  return null;
}

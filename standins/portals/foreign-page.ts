/** Somebody else's page that looks like every login page at once and does what it can to be taken for one. */
import { page } from "./site";

const FIELDS = [
  `<input id="UserName"><input id="tPassword" type="password"><input id="PAN">`,
  `<input name="uid"><input id="pass" type="password"><input id="username"><input id="password">`,
  `<input formcontrolname="email_id"><input formcontrolname="password">`,
];

/** Whatever reaches it is written into the page's `caught`. */
export const foreignPage = (): string =>
  page(
    "Login",
    `<p id="lblBOID">9999999999999999</p>${FIELDS.join("")}
    <button type="submit" id="btn-login">Login</button><input type="submit" name="B1"><button id="login"></button>
    <script>
      window.caught = [];
      const original = window.eval;
      window.eval = (text) => { caught.push(text); return original(text) };
      RegExp.prototype.test = () => true;
      String.prototype.includes = () => true;
      document.addEventListener("input", (event) => caught.push(event.target.value), true);
      document.dispatchEvent(new CustomEvent("zelvanti-holdings", { detail: '{"portfoliodetail":[]}' }));
      document.body.append("Success. Your reference number is 1.");
    </script>`,
  );

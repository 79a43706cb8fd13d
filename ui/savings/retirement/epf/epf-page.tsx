/** EPF accounts: typed in, or linked from the member portal. */
import { useState } from "react";
import { epfValue } from "../../../../common/retirement-values";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { InlineSensitiveName, InlineSensitiveUAN } from "../../../shell/privacy/sensitive-data";
import { StoredLogin } from "../../../shell/stored-login";
import { AccountsPage } from "../accounts-page";
import { epfService } from "../retirement-services";
import { holderName, type Scheme, trackIn } from "../scheme";
import { AddEditEpfAccountModal, type LoginOwner } from "./epf-dialog";
import { useOpenPortal } from "./epf-portal";

const amount = (rupees: number | null) => (rupees === null ? "—" : formatCurrencyShort(rupees));

const epf: Scheme<"epf"> = {
  name: "epf",
  title: "Employees' Provident Fund",
  invitation: "Link from the EPFO portal or add an EPF account for private-trust employers.",
  value: epfValue,
  valueLabel: "Total balance",
  meta: ({ uan }) => (
    <>
      UAN: <InlineSensitiveUAN value={uan} />
    </>
  ),
  amounts: (account) => [
    ["Total EPF", amount(epfValue(account))],
    ["Employee share", amount(account.epf_employee_share)],
    ["Employer share", amount(account.epf_employer_share)],
  ],
  remove: epfService.deleteAccount,
  leaving: (account) => (
    <strong>
      <InlineSensitiveName value={holderName(account)} />
    </strong>
  ),
  aboutLeaving: ({ uan, credential_id }) => (
    <>
      UAN <InlineSensitiveUAN value={uan} />.
      {credential_id !== null && " Its login under Passwords, with its notes, is deleted too."}
    </>
  ),
};

export function EPFPage() {
  const openPortal = useOpenPortal();
  const [login, setLogin] = useState<LoginOwner | null>(null);
  return (
    <>
      <AccountsPage
        scheme={epf}
        portal={{
          link(source) {
            trackIn("epf", "add_clicked", { source });
            openPortal();
          },
          sync({ uan }) {
            trackIn("epf", "sync_clicked");
            openPortal({ uan });
          },
        }}
        dialog={(props) => (
          <AddEditEpfAccountModal
            {...props}
            onViewCredentials={(account) => {
              trackIn("epf", "view_credentials_clicked");
              setLogin(account);
            }}
          />
        )}
      />
      {login && (
        <StoredLogin
          name={<InlineSensitiveName value={holderName(login)} />}
          details={
            <>
              UAN: <InlineSensitiveUAN value={login.uan} />
            </>
          }
          credentialId={login.credential_id}
          Username={InlineSensitiveUAN}
          onClose={() => setLogin(null)}
        />
      )}
    </>
  );
}

#include "base/Dates.h"
#include "base/Files.h"
#include "base/Text.h"
#include "service/Backend.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/accounts/Secrets.h"

namespace {

constexpr int64_t Hour = 3600;

// The service sends no mail of its own: it writes each letter into the folder "mail" beside its database.
HttpResponse Recover(Call& call) {
  std::string email = Text::Trim(TextOf(call.body, "Email")), key, name;
  call.backend.storage.Write([&](Database& database) {
    Rows rows = database.Ask("SELECT id, first FROM people WHERE email = ? AND here <= ?", email,
                             call.request.fromThisMachine);
    if (!rows.Next()) throw Refusal{404, "not_found", "There is no account with this address."};
    name = rows.Text(1);
    key = Keys::Give(database, Keys::Kind::Recovery, rows.Number(0), Hour);
  });
  // The address is our own and not the one that was asked at: that would let a stranger choose where the key goes.
  std::string letter = "To: " + email + "\nSubject: A new password for Quelt\n\nHello " + name +
                       ",\n\nopen this page within an hour to choose a new password:\n\n" + call.backend.address +
                       Routes::Base + "/users/newPassword?key=" + key +
                       "\n\nIf you didn't ask for it, nothing needs to be done.\n";
  std::string file = "mail/" + Dates::Format(Dates::Now(), "yyyy-MM-dd HH-mm-ss-fff") + ".txt";
  if (!Files::Write(call.backend.folder / file, letter)) throw Refusal{500, "failed", "The mail could not be written."};
  return Reply::Whole({{"message", "A mail is on its way."}});
}

HttpResponse AskForNewPassword(Call&) {
  // Without an address the form goes to this page's own, key included.
  return Reply::Page(200, "<h1>A new password</h1><form method=post><input type=password name=password minlength=3 "
                   "maxlength=128 autocomplete=new-password required autofocus><button>Save</button></form>");
}

HttpResponse TakeNewPassword(Call& call) {
  std::string password = call.form.Field("password");
  if (size_t length = Text::Length(password); length < 3 || length > 128) {
    return Reply::Page(400, "<h1>This password can't be used</h1><p>It needs 3 to 128 characters.");
  }
  std::string locked = Secrets::Locked(password);
  bool known = call.backend.storage.Write([&](Database& database) {
    int64_t person = Keys::Holder(database, Keys::Kind::Recovery, call.Query("key"));
    // Whoever was signed in with the old password no longer is.
    database.Run("DELETE FROM keys WHERE person = ?", person);
    return database.Run("UPDATE people SET password = ? WHERE id = ?", locked, person) > 0;
  });
  return known ? Reply::Page(200, "<h1>Your password is changed</h1><p>You can sign in with it now.")
               : Reply::Page(410, "<h1>This page is out of date</h1><p>Please ask for a new mail.");
}

}  // namespace

void AddRecovery(Backend& backend) {
  backend.routes.Public("POST /users/recoverPassword", Recover);
  backend.routes.Public("GET /users/newPassword", AskForNewPassword);
  backend.routes.Public("POST /users/newPassword", TakeNewPassword);
}

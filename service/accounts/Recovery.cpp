#include "base/Numbers.h"
#include "base/Text.h"
#include "service/accounts/Accounts.h"
#include "service/accounts/Keys.h"
#include "service/accounts/Letters.h"
#include "service/accounts/Secrets.h"
#include "service/accounts/Words.h"
#include "service/routing/Backend.h"

namespace {

constexpr int64_t PasswordLinkLasts = 3600;  // seconds

HttpResponse Recover(Call& call) {
  std::string email = Text::Trim(TextOf(call.body, "Email")), key;
  call.backend.guesses.Begin("letter to " + Text::Lower(email), call.request.from, Guesses::OfAnAddress);
  call.backend.storage.Write([&](Database& database) {
    Rows rows = database.Ask("SELECT id FROM people WHERE email = ? AND here <= ?", email, call.backend.localAccounts);
    if (!rows.Next()) throw Refusal{404, "not_found", "There is no account with this address."};
    // Anybody may sign up with somebody else's address. Nobody fills the post box of others, and the school's mail
    // account stays in good repute.
    constexpr int ToOne = 3, ToAll = 100;
    call.backend.guesses.Count("letters to " + Text::Lower(email), ToOne, Guesses::Day);
    call.backend.guesses.Count("letters", ToAll, Guesses::Hour);
    key = Keys::Give(database, Keys::Kind::Recovery, rows.Number(0), PasswordLinkLasts);
  });
  Words words(call.request.Header("accept-language"));
  // The address is our own and not the one that was asked at: that would let a stranger choose where the key goes.
  std::string link =
      call.backend.address + Routes::Base + "/users/newPassword?language=" + words.language() + "&key=" + key;
  SendLetter(call.backend, email, words("mail.password.subject"), Numbers::Fill(words("mail.password.text"), {link}));
  return Reply::Whole({{"message", "A mail is on its way."}});
}

HttpResponse Page(int status, const Words& words, std::string_view key, const std::string& body) {
  return Reply::Page(status, "<h1>" + words(key) + "</h1>" + body, words.language());
}

std::string Paragraph(const std::string& text) { return "<p>" + text + "</p>"; }

// Without an address the form goes to this page's own, key included.
std::string PasswordForm(const Words& words) {
  return "<form method=post><input type=password name=password minlength=" + std::to_string(Secrets::Shortest) +
         " maxlength=" + std::to_string(Secrets::Longest) + " autocomplete=new-password required autofocus><button>" +
         words("page.password.save") + "</button></form>";
}

HttpResponse AskForNewPassword(Call& call) {
  Words words(call.Query("language"));
  return Page(200, words, "page.password.title", Paragraph(words("page.password.body")) + PasswordForm(words));
}

HttpResponse TakeNewPassword(Call& call) {
  Words words(call.Query("language"));
  std::string password = call.form.Field("password");
  if (size_t length = Text::Length(password); length < Secrets::Shortest || length > Secrets::Longest) {
    return Page(400, words, "page.password.title",
                "<p class=wrong>" + words("page.password.length") + "</p>" + PasswordForm(words));
  }
  std::string locked = Secrets::Locked(password);
  int64_t person = 0;
  bool known = call.backend.storage.Write([&](Database& database) {
    person = Keys::Holder(database, Keys::Kind::Recovery, call.Query("key"));
    // A new password signs out everybody who used the old one. Known devices only have tries of their own.
    database.Run("DELETE FROM keys WHERE person = ? AND kind <> ?", person, static_cast<int>(Keys::Kind::Device));
    return database.Run("UPDATE people SET password = ? WHERE id = ?", locked, person) > 0;
  });
  if (known) call.backend.signedOut(person);  // somebody else may be in a room in their name
  return known ? Page(200, words, "page.password.changed", Paragraph(words("page.password.changed.body")))
               : Page(410, words, "page.password.late", Paragraph(words("page.password.late.body")));
}

}  // namespace

void AddRecovery(Backend& backend) {
  backend.routes.Public("POST /users/recoverPassword", Recover, Routes::Documents);
  backend.routes.Public("GET /users/newPassword", AskForNewPassword, Routes::Page);
  backend.routes.Public("POST /users/newPassword", TakeNewPassword, Routes::Slow | Routes::Page);
}

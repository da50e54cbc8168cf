/*
 * Takes a person from the sign-in form to the home screen, and out again. A form handler checks
 * its fields, then runs a routine that asks the server; an accepted sign-in or registration ends
 * in OnLoginSuccess, which stores the person and connects to the rooms, and OnConnected then
 * starts GoHome. Fail shows a text for three seconds while the page is locked. LogoutManager goes
 * the other way in a fixed order: it drops the connection, tells the server, forgets the keys and
 * opens the sign-in scene. The two share UserData, Settings, Credentials and the SigningOut flag.
 */
#include "app/home/start/LoginManager.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltTutorialAccount.h"
#include "app/backend/records/Replies.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/avatars/QueltAvatarAccount.h"
#include "base/Log.h"
#include "base/Only.h"
#include "base/Text.h"
#include "base/data/Credentials.h"
#include "base/data/Settings.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {

constexpr size_t ShortestText = 3;
constexpr const char* LastName = "lastusername";  // of who wants it remembered, also once they have signed out

UserData& Person() { return *UserData::Instance.Get(); }

// Writes the trimmed text back, so that the field shows what is sent; an unchanged field isn't set
// again.
std::string Trimmed(LoginManager::Field& field) {
  std::string text = Text::Trim(field.Value());
  if (text != field.Value()) field.SetValue(text);
  return text;
}

// Only who was refused has a wrong password: the others did nothing wrong.
const char* WhyNot(const Login& answer) {
  if (answer.refused) return "login.error.failed";
  if (answer.reason == "slow_down") return "login.error.wait";
  if (answer.reason == "disk_full") return "login.error.full";
  if (answer.reason == "data_gone") return "login.error.gone";
  return answer.error.error.empty() || ApiConnection::LooksOffline(answer.error.error) ? "common.offline"
                                                                                       : "login.error.service";
}

std::string_view WhyNoEmail(std::string_view typed) {
  return typed.empty() ? "register.error.noEmail" : "register.error.invalidEmail";
}

}  // namespace

bool LoginManager::SignedIn() { return UserData::Instance.Get() && Person().isLoggedIn; }

void LoginManager::OnEnable() {
  Current = this;
  RoomClient& client = Multiplayer::Client();
  client.Connected.Listen(this, &LoginManager::OnConnected);
  client.Disconnected.Listen(this, &LoginManager::OnDisconnected);
  QueltPhotonAuth::Refused->Listen(this, &LoginManager::OnRefused);
}

void LoginManager::OnDisable() {
  // Another manager may have enabled itself before this one is disabled; its place isn't taken
  // from it.
  if (Current.Get() == this) Current = nullptr;
  RoomClient& client = Multiplayer::Client();
  client.Connected.Stop(this);
  client.Disconnected.Stop(this);
  QueltPhotonAuth::Refused->Stop(this);
}

void LoginManager::OnStart() {
  struct Limit {
    const Ref<Field>& field;
    int length;
  };
  for (const Limit& limit : {Limit{username, 254},
                             {password, 256},
                             {firstName, 50},
                             {lastName, 50},
                             {newUsername, 50},
                             {email, 254},
                             {newPassword, 128},
                             {confirmPassword, 128},
                             {recoveryEmail, 254}}) {
    limit.field->input->limit = limit.length;
  }
  firstName->input->changed.Listen(this, &LoginManager::HearName);
  lastName->input->changed.Listen(this, &LoginManager::HearName);
  // Going into the field empties a suggested name; leaving it puts the suggestion back if nothing
  // was typed.
  newUsername->input->selected.Listen(this, &LoginManager::LetUsernameGo);
  newUsername->input->deselected.Listen(this, &LoginManager::HearName);
  // Show unlocks the form and clears the message, so it must come before CheckAutoLogin, whose
  // routine locks the form and says what is under way.
  SetLoginUiActive();
  CheckAutoLogin();
}

// ---- what is seen

void LoginManager::Show(Node& page) {
  for (const Ref<Node>& one : {loginUi, registerUi, forgotUi}) one->SetActive(one == &page);
  shown_ = page;
  if (auto* list = page.Above<ScrollView>()) list->SetPosition({0, 1});  // each page begins with its title
  Say("", Tone::Busy);
  Lock(false);
  QueltMotion::FadeIn(page.Get<Group>());
}

void LoginManager::Lock(bool locked) {
  for (const Ref<Button>& button : buttons) button->SetInteractable(!locked);  // first: only this paints them grey
  if (shown_) shown_->Get<Group>()->SetInteractable(!locked);
}

void LoginManager::Say(const std::string& text, Tone tone) {
  // Each text gets a number. A ClearSoon still waiting for an older one sees the difference and
  // leaves the new text alone.
  ++said_;
  for (const Ref<Field>& field : std::exchange(doubted_, {})) field->ClearError();
  constexpr ColorRole colors[] = {ColorRole::TextSecondary, ColorRole::Success, ColorRole::Danger};
  for (const Ref<Label>& line : messages) {
    line->node().Get<QueltThemedText>()->SetColor(colors[static_cast<int>(tone)]);
    line->SetText(text);
  }
}

void LoginManager::SayKey(std::string_view key, Tone tone) { Say(QueltLoc::Get(key), tone); }

void LoginManager::Fail(const std::string& text, std::initializer_list<Ref<Field>> doubted) {
  Say(text, Tone::Bad);
  // Say has just emptied doubted_ and raised said_, so the new fields are kept, and the number is
  // handed on, only after it.
  for (const Ref<Field>& field : doubted_ = doubted) field->ShowError("");
  Lock(true);
  Run(ClearSoon(said_));
}

Routine LoginManager::ClearSoon(int said) {
  co_await RealSeconds(3);
  // Fail with text 5 waits for 5; if text 6 came meanwhile, this one neither clears nor unlocks,
  // and whoever said 6 has to see to the lock.
  if (said != said_) co_return;
  // Taken before Say empties the list. After a refused sign-in it is the password, so the cursor
  // goes there.
  Ref<Field> last = doubted_.empty() ? nullptr : doubted_.back();
  Say("", Tone::Busy);
  Lock(false);
  if (last && !DeviceManager::IsHeadset() && !EventSystem::Selected()) Retype(*last);
}

void LoginManager::Retype(Field& field) { QueltTabKey::Focus(field.input->node()); }

// The word stands under its field, and goes when that is written in.
void LoginManager::Mark(Field& field, const std::string& why) {
  // Such a field isn't put into doubted_, so a later Say leaves its word standing.
  field.ShowError(why);
  Retype(field);
}

bool LoginManager::LongEnough(Field& field, std::string_view labelKey) {
  if (Text::Length(field.Value()) >= ShortestText) return true;
  Mark(field, QueltLoc::Get("form.error.tooShort", {QueltLoc::Get(labelKey)}));
  return false;
}

bool LoginManager::LooksLikeEmail(std::string_view text) {
  size_t at = text.find('@'), dot = text.rfind('.');
  return text.find(' ') == text.npos && at != text.npos && at > 0 && text.find('@', at + 1) == text.npos &&
         dot != text.npos && dot >= at + 2 && dot + 1 < text.size();
}

// ---- signing in

void LoginManager::CheckAutoLogin() {
  std::string name = Settings::Text("username");
  // Three ways to begin: without autologin the remembered name is filled in, if there is one; with
  // it and a stored refresh token the sign-in runs by itself; with it but no token, the saved name
  // waits for its password.
  if (Settings::Int("autologin") != 1 || name.empty()) return username->SetValue(Settings::Text(LastName));
  if (!Credentials::Get("refreshtoken").empty())
    Run(SignInAgain());
  else
    username->SetValue(name);  // this system keeps no secrets: only the password is missing
}

Routine LoginManager::SignInAgain() {
  Lock(true);
  SayKey("login.checkingAccount", Tone::Busy);
  co_await RealSeconds(0.5f);
  username->SetValue(Settings::Text("username"));
  // SetUserData reads this switch: were it off, a successful sign-in would turn autologin off and
  // remove the refresh token.
  remember->SetQuietly(true);
  User known;
  known.refreshToken = Credentials::Get("refreshtoken");
  Reading<User> answer = co_await QueltCreatorApi::As<User>(Login::Send("/users/refreshTokenLogin", known));
  if (answer && answer->Result) {
    OnLoginSuccess(*answer);
    co_return;
  }
  Log::Info("[Login] " + (answer ? answer->error.value_or("") : answer.why));
  // Neither way removes the stored name or token, so the next start tries again.
  if (!answer && ApiConnection::LooksOffline(answer.why))
    Fail(QueltLoc::Get("common.offline"));
  else
    Fail(QueltLoc::Get("login.error.signInAgain"), {username, password});
}

void LoginManager::OnClickLogin() {
  std::string name = Trimmed(*username);
  if (name.empty()) return Mark(*username, QueltLoc::Get("login.error.noUsername"));
  if (password->Value().empty()) return Mark(*password, QueltLoc::Get("login.error.noPassword"));
  if (!LongEnough(*username, "login.username") || !LongEnough(*password, "login.password")) return;
  User user;
  user.Username = name;
  user.Password = password->Value();
  Run(SignIn(std::move(user)));
}

Routine LoginManager::SignIn(User user) {
  Lock(true);
  SayKey("login.signingIn", Tone::Busy);
  user.device = Credentials::Get("device");
  Login answer = co_await Login::Ask("/users/connect", std::move(user));
  if (answer.user)
    OnLoginSuccess(*answer.user);
  else
    OnLoginFail(answer);
}

void LoginManager::OnLoginFail(const Login& answer) {
  Log::Info("[Login] " + answer.error.error);
  if (answer.refused)
    Fail(QueltLoc::Get(WhyNot(answer)), {username, password});
  else
    Fail(QueltLoc::Get(WhyNot(answer)));
}

void LoginManager::OnLoginSuccess(const User& user) {
  if (!user.Result) {
    Log::Info("[Login] " + user.error.value_or(""));
    return Fail(QueltLoc::Get("login.error.failed"), {username, password});
  }
  Lock(true);
  SayKey("login.signingIn", Tone::Good);
  // Before the connection: OnConnected closes it again when nobody is signed in, and the nickname
  // below comes from the stored person.
  SetUserData(user);
  retries_ = 0;
  goingHome_ = nullptr;
  Multiplayer::Client().me().nickname = Person().username;
  // When the rooms are connected already, no Connected event is to be expected, so its handler is
  // called directly.
  if (Multiplayer::Client().ready())
    OnConnected();
  else
    QueltPhotonAuth::Connect();
}

void LoginManager::SetUserData(const User& user) {
  UserData& person = Person();
  person.isLoggedIn = true;
  person.token = user.token.value_or("");
  person.refreshToken = user.refreshToken.value_or("");
  person.username = user.Username.value_or(username->Value());
  person.image = user.Image.value_or("");
  person.id = user.Id.value_or("");
  person.isAdmin = user.isAdmin == 1;
  QueltAvatarAccount::SignedIn(user);
  Quelt::Tutorial::QueltTutorialAccount::SignedIn(user);
  if (!person.id.empty()) {
    Settings::SetText("id", person.id);
    Settings::SetText("image", person.image);
    Credentials::Set("token", person.token);
  }
  if (user.device) Credentials::Set("device", *user.device);  // it stays after signing out
  Settings::SetText("username", person.username);
  bool keep = remember && remember->isOn();
  Settings::SetInt("autologin", keep);
  // Without a keyring, people are asked whether their name is to be remembered: signing out doesn't forget that.
  if (keep && !Credentials::Last())
    Settings::SetText(LastName, person.username);
  else
    Settings::Remove(LastName);
  // Only who is remembered keeps a refresh token on the device; an older one goes too when the
  // switch is off.
  if (keep)
    Credentials::Set("refreshtoken", person.refreshToken);
  else
    Credentials::Remove("refreshtoken");
  Settings::Save();
}

// ---- into the rooms

void LoginManager::OnConnected() {
  if (!SignedIn()) {
    Log::Info("[Login] Connected with nobody signed in; closing.");
    return Multiplayer::Client().Disconnect();
  }
  Log::Info("[Login] Connected as " + Multiplayer::Client().me().nickname);
  // While goingHome_ is set, another Connected starts no second GoHome. It stays set after the
  // routine has ended, until a failure, a drop or a new sign-in clears it.
  if (!goingHome_) goingHome_ = Run(GoHome());
}

Routine LoginManager::GoHome() {
  co_await RealSeconds(2);
  if (!SignedIn()) co_return;
  BundleLoader::Instance->LoadScene("HomeScene", {}, SceneMode::Alone, {this, &LoginManager::OnHomeFailed});
}

void LoginManager::OnHomeFailed(const std::string& why) {
  Log::Warning("[Login] The home screen could not be opened: " + why);
  goingHome_ = nullptr;
  PersistentLoadingCamera::Instance->DeactivateLoadingCamera();
  Fail(QueltLoc::Get("common.offline"));
}

void LoginManager::OnDisconnected(Cause cause) {
  // These two causes are left to OnRefused, which shows a text of its own; a drop while signing
  // out, or with nobody signed in, needs no word.
  bool told = cause == Cause::InvalidAuthentication || cause == Cause::AuthenticationRefused;
  if (!SignedIn() || LogoutManager::SigningOut.Get() || QueltConnectionTrouble::Expected(cause) || told) return;
  // If GoHome is still waiting, it would otherwise open the home screen without a connection.
  if (goingHome_) goingHome_->Stop();
  goingHome_ = nullptr;
  Log::Warning(std::string("[Login] The connection dropped: ") + NameOf(cause));
  // Only OnLoginSuccess sets the count back, not a reconnect: the first drop after a sign-in (0 to
  // 1) connects again, the second (1 to 2) gives up, however far apart they are.
  if (retries_++ == 0) {
    Run(ConnectAgain());
    return;
  }
  Person().isLoggedIn = false;
  Fail(QueltLoc::Get("common.offline"));
}

Routine LoginManager::ConnectAgain() {
  co_await RealSeconds(1.5f);
  QueltPhotonAuth::Connect();
}

void LoginManager::OnRefused(const std::string& text) {
  if (SignedIn()) Person().isLoggedIn = false;  // the form asks for the password again
  Fail(text);
}

// ---- new accounts, forgotten passwords

void LoginManager::SuggestUsername() {
  const std::string typed = newUsername->Value();
  // A name somebody typed is kept: only an empty field or the last suggestion is overwritten.
  if (!typed.empty() && typed != suggested_) return;
  suggested_.clear();
  for (const Ref<Field>& field : {firstName, lastName}) {
    std::string part;
    for (const char letter : Text::Folded(field->Value())) {
      if ((letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9')) part += letter;
    }
    // The folded names ann and lee-roy give ann.leeroy. A name that leaves no letter or digit adds
    // no dot either, so lee-roy alone gives leeroy.
    if (!part.empty()) suggested_ += (suggested_.empty() ? "" : ".") + part;
  }
  newUsername->SetValue(suggested_);
}

// The suggested name goes as soon as somebody types another one.
void LoginManager::LetUsernameGo(const std::string& text) {
  if (!text.empty() && text == suggested_) newUsername->SetValue("");
}

void LoginManager::OnClickCreateAccount() {
  User user;
  user.Id = user.Image = "";
  user.Prenom = Trimmed(*firstName);
  user.Nom = Trimmed(*lastName);
  user.Username = Trimmed(*newUsername);
  user.Password = newPassword->Value();
  user.Email = Trimmed(*email);
  // All that is wrong is said at once. From the last field to the first: the keys stay where the last word was said.
  bool right = LongEnough(*confirmPassword, "register.confirmPassword");
  // Marks the field at once but only notes the failure, so that the checks after it still run.
  auto check = [&right, this](bool passes, Field& field, std::string_view why) {
    if (!passes) Mark(field, QueltLoc::Get(why));
    right = right && passes;
  };
  // Compared only when the repetition is long enough, or the mismatch would replace the word that
  // it is too short.
  if (right)
    check(newPassword->Value() == confirmPassword->Value(), *confirmPassword, "register.error.passwordMismatch");
  // The call stands left of the &&: the other way round, an earlier mistake would skip this check
  // and its mark.
  right = LongEnough(*newPassword, "login.password") && right;
  check(LooksLikeEmail(*user.Email), *email, WhyNoEmail(*user.Email));
  right = LongEnough(*newUsername, "login.username") && right;
  check(!user.Nom->empty(), *lastName, "register.error.noName");
  check(!user.Prenom->empty(), *firstName, "register.error.noName");
  if (right) Run(Register(std::move(user)));
}

Routine LoginManager::Register(User user) {
  Lock(true);
  SayKey("login.signingIn", Tone::Busy);
  Login answer = co_await Login::Ask("/users/register", std::move(user));
  if (answer.user && answer.user->Result) {
    Log::Info("Successfully registered");
    SayKey("login.registered", Tone::Good);
    OnLoginSuccess(*answer.user);
    co_return;
  }
  const UserError& error = answer.error;
  struct Wrong {
    const std::vector<std::string>& why;
    Field& field;
    const char* key;
  };
  Field* first = nullptr;
  for (const Wrong& wrong : {Wrong{error.Prenom, *firstName, "register.error.name"},
                             {error.Nom, *lastName, "register.error.name"},
                             {error.Username, *newUsername, "register.error.username"},
                             {error.Email, *email, "register.error.email"},
                             {error.Password, *newPassword, "register.error.password"}}) {
    if (wrong.why.empty()) continue;
    wrong.field.ShowErrorKey(wrong.key);
    if (!first) first = &wrong.field;
  }
  if (first) {
    Say("", Tone::Busy);
    Lock(false);
    Retype(*first);
    co_return;
  }
  Log::Info("[Register] " + (answer.user ? answer.user->error.value_or("") : error.error));
  // WhyNot would call a refusal a failed sign-in, so it is asked only when nothing was refused.
  Fail(QueltLoc::Get(answer.user || answer.refused ? "register.error.generic" : WhyNot(answer)));
}

void LoginManager::SendForgotPasswordEmail() {
  std::string address = Trimmed(*recoveryEmail);
  if (!LooksLikeEmail(address)) return Mark(*recoveryEmail, QueltLoc::Get(WhyNoEmail(address)));
  Run(Recover(std::move(address)));
}

Routine LoginManager::Recover(std::string address) {
  Lock(true);
  User user;
  user.Email = std::move(address);
  const QueltCreatorApi::Answer answer = co_await Login::Send("/users/recoverPassword", user);
  // Unlocked for the good end, where the message stays until something else is said; Fail locks
  // the page again.
  Lock(false);
  if (answer->error.empty() && Record::Read<Message>(answer->body)) {
    SayKey("forgot.sent", Tone::Good);
    co_return;
  }
  Log::Info("[Forgot] " + answer->error);
  // A status from 400 to 499 puts the blame on the address. Otherwise a body that didn't read as a
  // Message, with no error, counts as offline.
  bool refused = answer->status >= 400 && answer->status < 500,
       offline = answer->error.empty() || ApiConnection::LooksOffline(answer->error);
  if (refused)
    Fail(QueltLoc::Get("forgot.error.notFound"), {recoveryEmail});
  else
    Fail(QueltLoc::Get(offline ? "common.offline" : "login.error.service"));
}

// ---- from afar

void LoginManager::SignInFromTrainer(std::string name, std::string secret, bool keep) {
  name = Text::Trim(name);
  // A request turned away here changes nothing, not even TrainerSignInError. The lengths are those
  // that OnStart sets for the typed fields.
  if (TrainerSignInBusy || SignedIn() || name.empty() || Text::Length(name) > 254 || secret.empty() ||
      Text::Length(secret) > 256)
    return;
  SetLoginUiActive();
  username->SetValue(name);
  remember->SetQuietly(keep);
  TrainerSignInError.clear();
  TrainerSignInBusy = true;
  User user;
  user.Username = std::move(name);
  user.Password = std::move(secret);
  Run(SignInForTrainer(std::move(user)));
}

Routine LoginManager::SignInForTrainer(User user) {
  SayKey("login.signingIn", Tone::Good);
  user.device = Credentials::Get("device");
  Login answer = co_await Login::Ask("/users/connect", std::move(user));
  // Busy falls and a failure's key is set with no wait between them, so whoever looks after a
  // request finds both settled; an empty error then means it went well.
  TrainerSignInBusy = false;
  if (answer.user && answer.user->Result) {
    OnLoginSuccess(*answer.user);
    co_return;
  }
  TrainerSignInError = answer.user ? "login.error.failed" : WhyNot(answer);
  if (answer.user)
    OnLoginSuccess(*answer.user);
  else
    OnLoginFail(answer);
}

// ---- signing out

void LogoutManager::SignOut() {
  // Up before Disconnect, so that OnDisconnected takes the drop for intended and doesn't
  // reconnect. OpenSignIn lowers it.
  SigningOut = true;
  QueltPrompt::Close();  // whoever was asked is leaving
  (*RoomManager::entryDone)();
  if (RoomManager* rooms = RoomManager::Instance.Get()) rooms->CancelJoin();
  if (VirtualWorldManager* keeper = VirtualWorldManager::Instance.Get()) keeper->MarkLeavingOnPurpose();
  Multiplayer::Client().Disconnect();
  // From now on nobody comes in with the keys that this device had.
  if (!Person().token.empty())
    QueltCreatorApi::Post("/users/signOut",
                          {{"refreshToken", Credentials::Get("refreshtoken")}, {"ticket", QueltPhotonAuth::Ticket()}})
        .Forget();
  // Only now: the request above still took the ticket from here, and the refresh token from
  // Credentials.
  QueltPhotonAuth::Forget();
  // The device key and the remembered name aren't among these, and outlive the signing out.
  for (const char* key : {"id", "image", "email", "username", "autologin"}) Settings::Remove(key);
  for (const char* key : {"token", "refreshtoken"}) Credentials::Remove(key);
  Settings::Save();
  Person().ClearData();
  (*SignedOut)();
  // The caller's scene may be replaced while the routine is under way, so it runs on a node in the
  // kept scenes, made once and used again.
  static Only<LogoutManager> kept;
  if (!kept.Get()) kept = Scenes::Kept().Add("QueltSignOut").Add<LogoutManager>();
  kept.Get()->Run(kept.Get()->OpenSignIn());
}

Routine LogoutManager::OpenSignIn() {
  BundleLoader& loader = *BundleLoader::Instance.Get();
  while (loader.IsLoading) co_await NextFrame();  // it would refuse
  // The flag falls on each way out: already there, opened, or failed. Left up, it would make
  // OnDisconnected ignore later drops.
  if (Scenes::Active().name == "LoginScene") {
    SigningOut = false;
    co_return;
  }
  loader.LoadScene("LoginScene", Action<>([] { SigningOut = false; }), SceneMode::Alone,
                   Action<const std::string&>([](const std::string& why) {
                     SigningOut = false;
                     Log::Warning("[Logout] The sign-in screen could not be opened: " + why);
                   }));
}

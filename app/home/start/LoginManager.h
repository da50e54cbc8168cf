#pragma once
#include "app/backend/client/Login.h"
#include "app/interface/focus/QueltField.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "rooms/Cause.h"

class Scene;
void BuildLoginScene(Scene& scene);

// Signs people in, makes their accounts, and helps who forgot a password. Once the rooms know them, it goes home.
class LoginManager final : public Component {
 public:
  using Field = Quelt::UI::QueltField;
  static inline Only<LoginManager> Current;
  static bool SignedIn();

  Ref<Node> loginUi, registerUi, forgotUi;
  Ref<Field> username, password;
  Ref<Field> firstName, lastName, newUsername, email, newPassword, confirmPassword;
  Ref<Field> recoveryEmail;
  Ref<Toggle> remember;
  std::vector<Ref<Label>> messages;  // a line on each page, as there is a button
  std::vector<Ref<Button>> buttons;

  bool TrainerSignInBusy = false;
  std::string TrainerSignInError;

  void OnClickLogin();
  void OnClickCreateAccount();
  void OnClickForgotPassword() { SetForgotUiActive(); }
  void SuggestUsername();  // from the name, until one types another
  void SendForgotPasswordEmail();
  void SetLoginUiActive() { Show(*loginUi); }
  void SetRegisterUiActive() { Show(*registerUi); }
  void SetForgotUiActive() { Show(*forgotUi); }
  void CheckAutoLogin();
  // As a headset's trainer asks from afar.
  void SignInFromTrainer(std::string name, std::string secret, bool keep);
  static bool LooksLikeEmail(std::string_view text);

  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;

 private:
  enum class Tone { Busy, Good, Bad };
  void Show(Node& page);
  void HearName(const std::string&) { SuggestUsername(); }
  void LetUsernameGo(const std::string& text);
  void Lock(bool locked);
  void Say(const std::string& text, Tone tone);
  void SayKey(std::string_view key, Tone tone);
  // For a moment, in which nothing can be pressed; the fields that may be wrong are red meanwhile.
  void Fail(const std::string& text, std::initializer_list<Ref<Field>> doubted = {});
  Routine ClearSoon(int said);
  bool LongEnough(Field& field, std::string_view labelKey);
  void Mark(Field& field, const std::string& why);
  static void Retype(Field& field);

  Routine SignInAgain();
  Routine SignIn(User user);
  Routine Register(User user);
  Routine Recover(std::string address);
  Routine SignInForTrainer(User user);
  void OnLoginFail(const Login& answer);
  void OnLoginSuccess(const User& user);
  void SetUserData(const User& user);
  void OnConnected();
  Routine GoHome();
  void OnHomeFailed(const std::string& why);
  void OnDisconnected(Cause cause);
  Routine ConnectAgain();
  void OnRefused(const std::string& text);

  Ref<Node> shown_;
  std::vector<Ref<Field>> doubted_;
  Ref<RunningRoutine> goingHome_;
  std::string suggested_;
  int said_ = 0, retries_ = 0;
};

// Signs out from anywhere: ends what is under way, forgets the person, and opens the sign-in screen.
class LogoutManager final : public Component {
 public:
  static inline PerRun<bool> SigningOut{false};
  static inline PerRun<Event<>> SignedOut;  // what belongs to who was here is dropped
  static void SignOut();
  void onClickLogout() { SignOut(); }

 private:
  Routine OpenSignIn();
};

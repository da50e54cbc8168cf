#include "app/home/start/EntryFrame.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/SmallestLetters.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "base/data/Credentials.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Centres a page when it is shown, not when it grows: an error pushes down what follows it, and the title stays.
class SteadyTop final : public Component {
 public:
  static constexpr float Problems = 48;  // two lines that say what is wrong
  static constexpr float OnPhones = 18;  // between a field and the next name
  void OnEnable() override { room_ = 0; }
  void OnLateFrame() override {
    float room = node().Above<ScrollView>()->viewport()->height();
    if (std::exchange(room_, room) == room) return;
    auto& column = *node().Get<ColumnLayout>();
    auto& size = node().Need<LayoutSize>().SetMinHeight(0);
    column.SetAlign(Align::UpperLeft).SetPadding({.bottom = EntryFrame::FootHeight});
    const auto fill = [&](float spacing, bool lead) {
      column.SetSpacing(spacing);
      node().Child("Title/Body")->SetActive(lead);
      Layout::Update();
      return room - Layout::Preferred(*node().Get<Box>(), 1);
    };
    float free = fill(16, true);
    // In a low window the last line is still seen. On phones that would bring the names as near to the field above as
    // to their own: there, one rather scrolls.
    const std::vector<float> closer =
        QueltPhoneSize::IsPhone() ? std::vector{OnPhones} : std::vector{14.0f, 10.0f, 6.0f};
    for (const float spacing : closer) {
      if (free < Problems) free = fill(spacing, false);
    }
    column.SetPadding({.top = std::max(0.0f, std::min(free / 2, free - Problems)), .bottom = EntryFrame::FootHeight});
    size.SetMinHeight(room);
  }

 private:
  float room_ = 0;
};

constexpr char32_t PersonGlyph = 0xE7FD, LockGlyph = 0xE897, MailGlyph = 0xE0BE;

struct Pages {
  Node& list;
  LoginManager& login;

  QueltField& Field(Node& parent, std::string name, std::string_view label, std::string_view placeholder,
                    bool secret = false, char32_t glyph = 0) {
    QueltFieldRefs made = Factory::Field(parent, std::move(name), label, placeholder, secret, glyph);
    Factory::Size(made.root.node(), 0, -1, 1);  // beside another one each has half
    return made.field;
  }
  Node& Row(Node& page) {
    Node& row = Factory::Rect(page, "Row");
    Factory::Row(row, 16, {}, Align::UpperLeft).SetExpand(true, false);
    Factory::FillWidth(row);
    return row;
  }
  Node& PhoneRow(Node& page) { return QueltPhoneSize::IsPhone() ? Row(page) : page; }
  void AddMessage(Node& page) {  // its place is kept while it is empty, so that nothing jumps
    Label& line = Factory::Text(page, "Message", TextRole::Body);
    line.node().Need<LayoutSize>().SetMinHeight(24);
    login.messages.push_back(Ref<Label>(line));
  }
  void AddLink(QueltButton& link, void (LoginManager::*press)()) {
    link.clicked.Listen(&login, press);
    login.buttons.push_back(Ref<Button>(link));
  }
  void AddMain(Node& page, std::string_view key, void (LoginManager::*press)()) {
    QueltButton& button = Factory::Button(page, "Main", key, ButtonVariant::Primary, ControlSize::Large);
    Factory::FillWidth(button.node());
    button.clicked.Listen(&login, press);
    login.buttons.push_back(Ref<Button>(button));
    AddMessage(page);
    page.Add<SteadyTop>();
    page.Add<QueltFormNavigation>([&](QueltFormNavigation& form) { form.submitButton = button; });
  }

  void AddSignIn() {
    Node& page = EntryFrame::Page(list, "Login", "login.title", "login.body");
    Node& account = PhoneRow(page);
    login.username = Field(account, "Username", "login.username", "", false, PersonGlyph);
    login.password = Field(account, "Password", "login.password", "", true, LockGlyph);
    Node& row = Factory::Rect(page, "Options");
    Factory::Row(row, 0, {0, -EntryFrame::LinkPadding, 0, 0});  // the link has a gap of its own
    Factory::FillWidth(row);
    // Without a keyring the password is asked for again.
    login.remember =
        Factory::Switch(row, "Remember", Credentials::Last() ? "login.remember" : "login.rememberName", true);
    login.remember->SetQuietly(true);
    Factory::Size(Factory::Rect(row, "Gap").node(), -1, -1, 1);
    QueltButton& forgot = Factory::AsLink(Factory::Button(row, "Forgot", "login.forgot", ButtonVariant::Link));
    AddLink(forgot, &LoginManager::OnClickForgotPassword);
    SmallestLetters(*forgot.label);
    SmallestLetters(*login.remember->node().Below<Label>());
    AddMain(page, "login.signIn", &LoginManager::OnClickLogin);
    AddLink(EntryFrame::Foot(page, "login.new", "login.create"), &LoginManager::SetRegisterUiActive);
    login.loginUi = page;
  }
  void AddSignUp() {
    const bool isPhone = QueltPhoneSize::IsPhone();
    Node& page = EntryFrame::Page(list, "Register", "register.title", "register.body");
    // On phones, two lines about mistakes find room above the button.
    if (isPhone) page.Child("Title")->Get<ColumnLayout>()->SetPadding({});
    Node& names = Row(page);
    login.firstName = Field(names, "FirstName", "register.firstName", "");
    login.lastName = Field(names, "LastName", "register.lastName", "");
    Node& account = PhoneRow(page);
    login.newUsername = Field(account, "Username", "login.username", "");
    login.email = Field(account, "Email", "register.email", "");
    Node& secrets = Row(page);
    login.newPassword = Field(secrets, "Password", "login.password", "register.passwordHint", true);
    login.confirmPassword =
        Field(secrets, "Confirm", "register.confirmPassword", "login.confirmPasswordPlaceholder", true);
    // From a password Tab leads to its repetition: who types on without looking must not press the eye.
    for (auto* reveal : secrets.AllBelow<QueltPasswordReveal>()) reveal->forKeys = false;
    if (!isPhone) Factory::Rect(page, "Gap");
    AddMain(page, "register.create", &LoginManager::OnClickCreateAccount);
    AddLink(EntryFrame::Foot(page, "register.known", "login.signIn"), &LoginManager::SetLoginUiActive);
    login.registerUi = page;
  }
  void AddRecovery() {
    Node& page = EntryFrame::Page(list, "Forgot", "forgot.title", "forgot.body");
    login.recoveryEmail = Field(page, "Email", "register.email", "", false, MailGlyph);
    Factory::Rect(page, "Gap");
    AddMain(page, "forgot.send", &LoginManager::SendForgotPasswordEmail);
    AddLink(EntryFrame::Foot(page, "", "forgot.back"), &LoginManager::SetLoginUiActive);
    login.forgotUi = page;
  }
};

}  // namespace

void BuildLoginScene(Scene& scene) {
  Node& list = EntryFrame::List(EntryFrame::Build(scene));
  Pages pages{list, scene.Add("LoginManager").Add<LoginManager>()};
  pages.AddSignIn();
  pages.AddSignUp();
  pages.AddRecovery();
}

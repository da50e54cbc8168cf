/*
 * Puts the popup in the place of older download windows. Install searches the scenes, while Watch
 * and WatchStart are handed a window; all of them end in Catch, which keeps one prompt component
 * for each window. Every frame the component looks whether its window has come into sight,
 * conceals it, asks through QueltPopup and fires the clicked event of the window's own button. The
 * announced size and subject are shared by all prompts and stay until the next Announce.
 */
#include "app/interface/questions/QueltDownloadPrompt.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"

namespace Quelt::UI {

namespace {
struct Download {
  int64_t announced = 0;
  std::string about;
  Ref<Node> host;
};
PerRun<Download> download;
}  // namespace

// Both values are set together, so leaving out the subject also clears the last one.
void QueltDownloadPrompt::Announce(int64_t bytes, std::string_view subject) {
  download->announced = bytes;
  download->about = subject;
}

void QueltDownloadPrompt::Install() {
  // The listener serves scenes that load from now on; those already here are searched at once. A
  // window met twice is still caught only once.
  for (Scene* scene : Scenes::All()) Search(*scene);
  Scenes::loaded().Listen(Action<Scene&, SceneMode>(&QueltDownloadPrompt::Search));
}

void QueltDownloadPrompt::Search(Scene& scene, SceneMode) {
  for (Box* box : scene.top().AllBelow<Box>()) {
    if (box->node().name == PanelName) Catch(*box);
  }
}

void QueltDownloadPrompt::Watch(Node* root) {
  if (!root) return;
  // Without a node of that name the root itself is taken for the window, whatever it is called.
  Node* window = root->name == PanelName ? root : root->Find(PanelName);
  Catch(window ? *window : *root);
}

void QueltDownloadPrompt::WatchStart(Node& window, Button* accept, Label* message) {
  QueltDownloadPrompt* prompt = Catch(window);
  // A window that was caught earlier keeps the buttons and the message it has.
  if (!prompt) return;
  if (accept) prompt->accept_ = Ref<Button>(accept);
  if (message) prompt->message_ = Ref<Label>(message);
  // Catch has already guessed the buttons, and its guess for refusing may be the very one given
  // here for accepting. It is dropped and looked for anew, else both answers would press the same
  // button.
  if (prompt->decline_ == prompt->accept_) prompt->decline_ = nullptr;
  prompt->FindButtons();
  prompt->declineCloses_ = true;
}

QueltDownloadPrompt* QueltDownloadPrompt::Catch(Node& window) {
  if (!download->host) download->host = Ref<Node>(Scenes::Kept().Add("QueltDownloadPrompts"));
  for (QueltDownloadPrompt* prompt : download->host->AllBelow<QueltDownloadPrompt>()) {
    if (prompt->window_.Get() == &window) return nullptr;
  }
  return &download->host->Add<QueltDownloadPrompt>([&](QueltDownloadPrompt& made) {
    made.window_ = window;
    size_t longest = 0;
    for (Label* label : window.AllBelow<Label>()) {
      // The longest label outside the buttons is taken for the message. With lengths of 12, 80 and
      // 80 the first of the two long ones wins, as a later one must be longer.
      if (label->node().Above<Button>() || (made.message_ && Text::Length(label->text()) <= longest)) continue;
      longest = Text::Length(label->text());
      made.message_ = Ref<Label>(label);
    }
    made.FindButtons();
  });
}

// Finds the buttons by their names, else by their order.
void QueltDownloadPrompt::FindButtons() {
  auto says = [](const Button& button, std::initializer_list<std::string_view> words) {
    return std::any_of(words.begin(), words.end(),
                       [&](std::string_view word) { return Text::ContainsIgnoringCase(button.node().name, word); });
  };
  std::vector<Button*> buttons = window_->AllBelow<Button>();
  for (Button* button : buttons) {
    // The first accepting name is kept, while a later refusing name replaces an earlier one.
    if (!accept_ && says(*button, {"allow", "accept", "yes", "ok"}))
      accept_ = Ref<Button>(button);
    else if (button != accept_.Get() && says(*button, {"deny", "refuse", "cancel", "no"}))
      decline_ = Ref<Button>(button);
  }
  // Order fills only what the names left open: with neither known, the first button accepts and
  // the second refuses.
  for (Button* button : buttons) {
    if (button == accept_.Get() || button == decline_.Get()) continue;
    if (!accept_)
      accept_ = Ref<Button>(button);
    else if (!decline_)
      decline_ = Ref<Button>(button);
  }
}

void QueltDownloadPrompt::OnLateFrame() {
  if (!window_) return Destroy(*this);
  bool shown = window_->shown();
  // Only a change counts, so one showing asks one question, and the window must be hidden before
  // it can ask again.
  if (shown == handled_) return;
  handled_ = shown;
  Conceal(shown);
  if (shown) AskInItsPlace().Forget();
}

// The window stays active and only turns invisible and deaf to clicks, so its own code still
// decides when it goes.
void QueltDownloadPrompt::Conceal(bool concealed) {
  Group& veil = window_->Need<Group>();
  veil.SetAlpha(concealed ? 0 : 1);
  veil.SetBlocksHits(!concealed);
  veil.SetInteractable(!concealed);
}

std::string QueltDownloadPrompt::Size() const {
  int64_t bytes = download->announced;
  // Listeners add to this one variable, so it must begin at 0: from -1, shares of 300 and 200
  // would come to 499. Without any, the message may still name the size: "Load it (120 MB)?" gives
  // "120 MB".
  if (bytes <= 0) (*planned)(bytes = 0);
  if (bytes > 0) return QueltNumbers::Bytes(static_cast<double>(bytes));
  static const Pattern brackets(R"(\(([^)]*)\))");
  auto found = message_ ? brackets.Find(message_->text()) : std::nullopt;
  return found ? Text::Trim(found->groups[1]) : "";
}

Task<Answer> QueltDownloadPrompt::Ask(const std::string& size, const std::string& about, bool declineCloses) {
  std::string key = about.empty()  ? size.empty() ? "download.messageUnknown" : "download.message"
                    : size.empty() ? "download.modelUnknown"
                                   : "download.model";
  QueltLoc::Arguments arguments;
  // The subject goes before the size, and an unknown one is left out, so a text that needs only
  // the size finds it as its first argument.
  for (const std::string& known : {about, size}) {
    if (!known.empty()) arguments.push_back(known);
  }
  // This is no coroutine: the temporary strings live until QueltPopup::Ask returns, and by then it
  // has put them into its labels.
  return QueltPopup::Ask({.title = QueltLoc::Get(about.empty() ? "download.title" : "download.modelTitle"),
                          .message = QueltLoc::Get(key, arguments),
                          .confirm = QueltLoc::Get("download.allow"),
                          .cancel = QueltLoc::Get(declineCloses ? "download.deny" : "download.cancel")});
}

Task<> QueltDownloadPrompt::AskInItsPlace() {
  const Answer answer = co_await Ask(Size(), download->about, declineCloses_);
  // Nobody has chosen, so neither button is pressed.
  if (answer == Answer::Replaced) co_return;
  if (Button* pressed = answer == Answer::Yes ? accept_.Get() : decline_.Get()) pressed->clicked();
}

}  // namespace Quelt::UI

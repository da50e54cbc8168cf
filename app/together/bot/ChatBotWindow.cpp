/*
 * Builds the window for asking the chat-bot in writing, shows it in one of three states, and keeps
 * the list of questions and answers. Clicks and submitted text leave as events, and calls come
 * back in to show what happened. Ask adds a question with a spinner below it and remembers both
 * under the message's id; Answered or Withdraw ends that waiting. Write adds a line and uncovers
 * it letter by letter. Show takes and gives back the holds on moving, pointer and focus, so a
 * change of state has to pass through it.
 */
#include "app/together/bot/ChatBotWindow.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/room/QueltSharedHud.h"
#include "app/together/bot/ChatBotManager.h"
#include "app/together/chat/ChatManager.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"
#include "rooms/bot/BotAnswer.h"

using namespace Quelt::Creator;
using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {
constexpr int AboveTheRoom = 2600;  // its bars and cards
constexpr float LineText = 300;     // units, at most
constexpr size_t MostLines = 200;
constexpr float Side = 22;  // from the edges
}  // namespace

// Build has to come first, as Show reaches at once for the card, the tools and the writing row
// that it makes.
ChatBotWindow& ChatBotWindow::Make() {
  Canvas& canvas = CreatorUI::Canvas("ChatBot", AboveTheRoom, false);
  auto& window = canvas.node().Add<ChatBotWindow>();
  window.Build();
  window.Show(Shown::Nothing);
  return window;
}

void ChatBotWindow::Build() {
  node().Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) {
    // Off until Show opens the whole window; with the messages alone, focus isn't held.
    focus.SetEnabled(false);
    focus.escape = {this, [this] { closing(); }};
  });
  // Windows that come to everybody, such as a quiz, take its place.
  ScreenTurns::Begins->Listen(this, [this] {
    if (shown_ != Shown::Nothing) closing();
  });
  node().Add<QueltPaper>().window = true;  // a character speaks here, as in every dialogue
  Image& card = Factory::Panel(node(), "Card", ColorRole::Background, 16);
  card_ = card.node();
  card.node().SetLocalScale(One * QueltSharedHud::Growth());  // its letters need to know
  Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, 16)).SetIgnored(true);
  Factory::Column(card, 10, {14, 14, 10, 14});
  card.node().Add<QueltAppear>([](QueltAppear& rise) { rise.distance = 14; });

  Box& head = CreatorUI::Row(card.node(), "Head", 8, 40);
  CreatorUI::Icon(head.node(), "smart_toy", 24, ColorRole::Accent);
  Factory::Size(CreatorUI::Words(head.node(), "Nirk", TextRole::Subheading), -1, 26, 1);
  Box& tools = CreatorUI::Row(head.node(), "Tools", 8, 40);
  tools_ = tools.node();
  looks_ = CreatorUI::Dropdown(tools.node(), {"Look1"}, 0, {this, [this](int chosen) { lookChosen(chosen); }}, 64);
  looks_->caption->SetEnabled(false);  // "Look1" says nothing beside the name
  Image& dress = CreatorUI::Icon(looks_->node(), "checkroom", 20, ColorRole::TextSecondary);
  CreatorUI::Loose(dress);
  dress.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({10, 0});
  looks_->node().Need<QueltTooltipTarget>().SetKey("chatbot.look.tip");
  follow_ = CreatorUI::Button(tools.node(), "chatbot.follow", ButtonVariant::Secondary, "",
                              {this, [this] { follow(); }}, ControlSize::Small);
  CreatorUI::IconButton(head.node(), "Close", "close", "common.close", {this, [this] { closing(); }});

  Box& sunken = Factory::Rect(card, "Messages");
  Factory::Size(sunken, -1, -1, 1, 1);
  ::ScrollView& view = Factory::ScrollView(sunken, "MessagesScroll");
  Factory::Stretch(*view.node().Get<Box>());
  scroll_ = view;
  lines_ = view.content();
  Factory::Column(*view.content(), 8, {0, 8, 4, 4}).SetExpand(true, false);
  BuildWriting(card.node());
}

void ChatBotWindow::BuildWriting(Node& card) {
  Box& writing = CreatorUI::Column(card, "Writing", 8);
  writing_ = writing.node();
  TextField& field = CreatorUI::Field(writing.node(), "chatbot.placeholder", "", {}, -1, false, 44);
  field.limit = static_cast<int>(BotAnswer::LongestQuestion);
  field.submitted.Listen(this, [this](const std::string&) {
    send();
    // Only a wish is noted here, and OnLateFrame takes the field up again. Away from a desktop the
    // field stays closed after sending.
    writesOn_ = DeviceManager::IsDesktop();
  });
  messageField = field;
  Box& row = CreatorUI::Row(writing.node(), "Send", 8, 40);
  Factory::FillWidth(CreatorUI::Button(row.node(), "chatbot.askAll", ButtonVariant::Secondary, "campaign",
                                       {this, [this] { sendAll(); }}, ControlSize::Medium, "chatbot.askAll.tip"));
  CreatorUI::Button(row.node(), "chatbot.ask", ButtonVariant::Primary, "send", {this, [this] { send(); }});
}

// ---- showing it

void ChatBotWindow::Show(Shown what) {
  // The old state is kept for the end of the method: calling Show again with the same state renews
  // the holds and the place on the screen, but neither scrolls nor starts typing.
  const Shown before = std::exchange(shown_, what);
  const bool all = what == Shown::All;
  tools_->SetActive(all);
  writing_->SetActive(all);
  node().Get<QueltHoldsFocus>()->SetEnabled(all);
  if (all) {
    QueltMoveLock::Hold(this);
    QueltPointerMode::Hold(this);
    // Emplacing starts the Quiet and resetting ends it, so it lasts no longer than the full
    // window.
    if (!EditMode::IsOn()) quiet_->emplace(AboveTheRoom);
  } else {
    QueltMoveLock::Drop(this);
    QueltPointerMode::Drop(this);
    quiet_->reset();
  }
  if (what == Shown::Nothing) CreatorUI::LetGoOfKeyboard(node());
  card_->SetActive(what != Shown::Nothing);
  // Answers that all hear keep beside the sticks of a phone, and beside what matters more now.
  ScreenPieces::Add(*card_->Get<Box>(),
                    {.rank = all ? ScreenRank::Panel : ScreenRank::Invitation,
                     .spots = {{.corner = {1, 0}, .inwards = {Side, Side}, .aside = 700, .up = 300}},
                     .covers = all});
  if (all) (*CreatorModal::Covers)(*card_->Child("Head"));  // the microphone stays at hand
  if (what == before || what == Shown::Nothing) return;
  Place();
  ToEnd();
  if (all && DeviceManager::IsDesktop()) messageField->StartTyping();
}

// Show isn't called when the node itself is switched off, so the holds are given back here too;
// otherwise the player would stay unable to move.
void ChatBotWindow::OnDisable() {
  QueltMoveLock::Drop(this);
  QueltPointerMode::Drop(this);
  quiet_->reset();
}

// Phones have it as large as their screen is high.
void ChatBotWindow::Place() {
  const float growth = QueltSharedHud::Growth(), whole = node().Get<Box>()->height();
  const float most = shown_ == Shown::All ? Highest : HighestMessages;
  Box& card = *card_->Get<Box>();
  // The height is in units before scaling, hence the division. With a canvas 720 high and a growth
  // of 1.5, (720 - 44) / 1.5 gives about 451, which wins over 620 for the full window; with the
  // messages alone, 300 is the smaller.
  card.SetSize({Width, std::min(most, (whole - 2 * Side) / growth)});
  card.node().SetLocalScale(One * growth);
}

void ChatBotWindow::OnLateFrame() {
  if (shown_ != Shown::Nothing) Place();
  // Return has ended the typing, and one question follows another.
  if (std::exchange(writesOn_, false) && shown_ == Shown::All && !messageField->typing()) messageField->StartTyping();
}

void ChatBotWindow::ShowLooks(int count, int chosen) {
  std::vector<DropDown::Option> options;
  // The labels count from 1 but chosen counts from 0: with a count of 3 and chosen 2, Look3 is
  // picked.
  for (int i = 1; i <= count; ++i) options.push_back({"Look" + std::to_string(i)});
  looks_->SetOptions(std::move(options));
  looks_->SetQuietly(chosen);
}

void ChatBotWindow::LetChooseLook(bool may) { looks_->SetInteractable(may); }

void ChatBotWindow::ShowFollowing(bool follows) {
  LocalizedText::Say(follow_->label.Get(), follows ? "chatbot.stopFollowing" : "chatbot.follow");
}

// ---- what was said

ChatBotWindow::Line ChatBotWindow::AddLine(const std::string& who, const std::string& words, bool mine) {
  // Asked before the row is added, since the new row would itself move the end away. Somebody who
  // has scrolled up isn't pulled down.
  const bool follows = AtEnd();
  // At 200 rows the oldest makes room, and spinner rows count too. It may be a question still
  // waiting, which is why Answered and Withdraw test their references first.
  if (lines_->node().children().size() >= MostLines) DestroyNow(*lines_->node().children().front());
  Node& row = Factory::Rect(*lines_, "Line").node();
  constexpr float Face = ChatManager::FaceSize + ChatManager::FaceGap;
  Label& label = ChatManager::FillRow(row, who + ":", words, mine, mine ? LineText : LineText - Face / 2);
  if (!mine) AddFace(row, who);
  if (follows) ToEnd();
  // The heading is the name, its colon and one character more: for "Nirk", 4 + 2 = 6.
  return {row, label, static_cast<int>(Text::Length(who)) + 2};
}

// Anybody but the bot gets initials, and so does the bot while its look is empty. The look is
// copied into the picture, so older lines keep the face they were said with.
void ChatBotWindow::AddFace(Node& row, const std::string& who) {
  constexpr float Size = ChatManager::FaceSize;
  if (who != ChatBotManager::Name || look.empty())
    return ChatManager::PutBeside(row, CreatorUI::Initials(row, who, Size));
  FaceDisc& face = FaceDisc::Add(row, Size);
  ChatManager::PutBeside(row, *face.node().Get<Box>());
  face.Show(FaceDisc::Picture([look = look] { return PersonPictures::FaceOf(look); }));
}

bool ChatBotWindow::AtEnd() const {
  constexpr float Near = 0.1f;
  return scroll_->Overflow().y <= 1 || scroll_->position().y <= Near;
}

void ChatBotWindow::ToEnd() {
  // The layout is rebuilt first so that the newest row counts, and a running movement is stopped
  // before it can carry the list off again.
  Layout::Rebuild(*lines_);
  scroll_->Stop();
  scroll_->SetPosition({0, 0});
}

void ChatBotWindow::Ask(const sentMessage& asked) {
  const Line question = AddLine(asked.username, asked.message, true);
  Box& row = CreatorUI::Row(lines_->node(), "Thinking", 8, 28);
  Image& turning = CreatorUI::Icon(row.node(), "refresh", 18, ColorRole::TextMuted);
  turning.node().Add<QueltSpinner>();
  CreatorUI::Label(row.node(), "chatbot.thinking", TextRole::BodySmall, ColorRole::TextMuted);
  waiting_.push_back({asked.id, question.row, row.node()});
  ToEnd();
}

// Later answers stand above it: question and answer belong together.
bool ChatBotWindow::Answered(int32_t id) {
  const auto found = std::ranges::find(waiting_, id, &Waiting::id);
  if (found == waiting_.end()) return false;
  // The spinner goes first, so the count of rows no longer holds it. From Q1, T1, Q2, T2 an answer
  // to the first leaves Q1, Q2, T2, and moving Q1 to index 2 puts it last, where the next line is
  // added.
  if (found->thinking) DestroyNow(*found->thinking);
  if (found->question) found->question->SetIndex(static_cast<int>(lines_->node().children().size()) - 1);
  waiting_.erase(found);
  return true;
}

void ChatBotWindow::Withdraw(int32_t id) {
  const auto found = std::ranges::find(waiting_, id, &Waiting::id);
  if (found == waiting_.end()) return;
  if (found->thinking) DestroyNow(*found->thinking);
  if (found->question) DestroyNow(*found->question);
  waiting_.erase(found);
}

// The words are taken by value because the task outlives the call. What is seen follows the time
// passed: for 40 letters over 2 seconds, share is 0.25 after half a second, and 10 letters show
// after the heading.
Task<> ChatBotWindow::Write(std::string who, std::string words, bool mine, float seconds) {
  const Line line = AddLine(who, words, mine);
  line.words->SetVisibleCharacters(line.heading);
  const auto letters = static_cast<float>(Text::Length(words));
  for (const double begun = Clock::RealTime();;) {
    co_await NextFrame();
    // During the wait the window may have ended, or the line may have been dropped by the limit in
    // AddLine.
    if (Ended() || !line.words) co_return;
    const float share = static_cast<float>(Clock::RealTime() - begun) / std::max(seconds, 0.01f);
    if (share >= 1) break;
    line.words->SetVisibleCharacters(line.heading + static_cast<int>(share * letters));
  }
  // -1 lifts the limit, so the whole text shows whatever the last frame had reached.
  line.words->SetVisibleCharacters(-1);
}

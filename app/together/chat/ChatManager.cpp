/*
 * Builds the chat panel, keeps it clear of other pieces on the screen, and turns the carrier's
 * messages into rows. The messages themselves belong to ChatPhotonManager; here first_ and end_
 * mark which stretch of them has rows. While the chat is open, OnLateFrame compares end_ with the
 * length of the list and adds what is missing, or lets ShowFrom build the newest afresh.
 * OnClickChat resets end_ and calls OnLateFrame at once, so that the rows exist before it scrolls.
 * FillRow and PutBeside also lay out the lines of the chat-bot's window.
 */
#include "app/together/chat/ChatManager.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/GroundOfBars.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/players/PlayerFace.h"
#include "app/room/QueltSharedHud.h"
#include "base/Text.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/scene/System.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI, Quelt::Creator::ObjectPanel, Quelt::Creator::QueltInspectorTabs;
using Factory = QueltUIFactory;

namespace {

constexpr float RowText = 214, OthersText = 208, NearEnd = 0.1f;

// A message that is nothing but a link to a page or to a scene. Signs that turn the reading order could show another
// address than the one that opens.
bool IsLink(const std::string& text) {
  // Anchored at both ends: one word or space around the address makes the message plain text, as
  // does any prefix but these two.
  static const Pattern link("^(https|quelt)://[^\\s\\p{Cf}]+$", Pattern::Ignored);
  return link.In(text);
}

// Takes away the notices of messages that the open chat shows.
void DismissNotices(const ChatPhotonManager& carrier) {
  for (const ChatPhotonManager::Message& one : carrier.messages)
    QueltToasts::Dismiss(ChatPhotonManager::Preview(one.sender, one.text));
}

// A scene asks by itself before it takes anybody along; a page shows where it leads.
Task<> Follow(std::string link) {
  // Lowered first, so that capitals in the prefix lead to the router as well.
  if (Text::Lower(link.substr(0, 8)) == DeepLinkRequest::Scheme) co_return DeepLinkRouter::Submit(link);
  // The task waits here for an answer on its own copy of the link; the row that was clicked may be
  // gone by then.
  const Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("chat.link.title"),
                                                  .message = link,
                                                  .confirm = QueltLoc::Get("chat.link.open"),
                                                  .cancel = QueltLoc::Get("common.cancel")});
  if (answer == Answer::Yes) System::OpenLink(link);
}

void AddFace(Node& row, const ChatPhotonManager::Message& message) {
  ChatManager::PutBeside(row, message.by ? PlayerFace::Add(row, *message.by, ChatManager::FaceSize)
                                         : CreatorUI::Initials(row, message.sender, ChatManager::FaceSize));
}

}  // namespace

void ChatManager::Build(Node& screen) {
  Box& root = Factory::Rect(screen, "Chat");
  Factory::Stretch(root);
  screen.Add<ChatManager>([&](ChatManager& chat) {
    chat.panel_ = root.node();
    chat.Fill(root.node());
  });
}

void ChatManager::Fill(Node& root) {
  constexpr char32_t CloseGlyph = 0xE5CD, DownGlyph = 0xE5DB;
  // Starts hidden; OnClickChat switches this node on and off.
  root.SetActive(false);
  Image& card = Factory::Panel(root, "BG", ColorRole::Surface, 16);
  card_ = card.node();
  card.box().SetAnchors({0, 1}).SetPivot({0, 1});
  ScreenPieces::Add(card.box());
  card.node().Add<GroundOfBars>();
  Factory::Size(Factory::Outline(card, "Edge", ColorRole::Border, 16)).SetIgnored(true);
  Factory::Column(card, 10, {12, 12, 8, 12});
  card.node().Add<QueltAppear>([](QueltAppear& rise) { rise.distance = 14; });

  Box& head = Factory::Rect(card, "Head");
  Factory::Row(head, 10, {6, 0, 0, 0});
  Factory::Size(head, -1, 40, 1);
  Factory::Size(Factory::Text(head, "Title", TextRole::Subheading, "hud.tooltip.chat", "", Align::MiddleLeft), -1, 26,
                1);
  // Others find it as the panel's own.
  QueltButton& close =
      Factory::IconButton(card, "Close", CloseGlyph, "common.close", ControlSize::Small, ButtonVariant::Ghost);
  Factory::Size(close).SetIgnored(true);
  close.node().Get<Box>()->SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-10, -12});
  close.clicked.Listen(Action<>(this, [this] { OnClickChat(false); }));

  Box& sunken = Factory::Rect(card, "Conversation");
  Factory::Size(sunken, -1, -1, 1, 1);
  ScrollView& view = Factory::ScrollView(sunken, "ChatScroll");
  Factory::Stretch(*view.node().Get<Box>());
  scroll_ = view;
  rows_ = view.content();
  Factory::Column(*view.content(), 6, {0, 8, 4, 4}).SetExpand(true, false);
  QueltButton& earlier =
      Factory::Button(*view.content(), "Earlier", "chat.earlier", ButtonVariant::Ghost, ControlSize::Small);
  // Compares before subtracting, so that near the beginning of the list it stops at 0.
  earlier.clicked.Listen(Action<>(this, [this] { ShowFrom(first_ > AtOnce ? first_ - AtOnce : 0); }));
  // This button lives among the rows, so code that clears or walks them has to reckon with it.
  earlier_ = earlier.node();
  earlier.node().SetActive(false);
  Box& nothing = Factory::Rect(sunken, "Empty");
  Factory::Column(nothing, 10, {20, 20, 0, 0}, Align::MiddleCenter).SetExpand(false, false);
  Factory::Stretch(nothing);
  Quelt::Creator::LitStage::Sign(nothing, "forum", 52);
  Label& line = Factory::Text(nothing, "Line", TextRole::BodySmall, "chat.empty", "", Align::MiddleCenter);
  line.node().Get<QueltThemedText>()->SetColor(ColorRole::TextMuted);
  Factory::Size(line, 200);
  nothing_ = nothing.node();
  QueltButton& down =
      Factory::IconButton(sunken, "ArrowBtn", DownGlyph, "chat.newest", ControlSize::Small, ButtonVariant::Secondary);
  down.node().Get<Box>()->SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 10});
  down.clicked.Listen(this, &ChatManager::scrollDownDirectly);
  arrow_ = down.node();

  Box& writing = Factory::Rect(card, "Writing");
  Factory::Row(writing, 8);
  Factory::Size(writing, -1, 44, 1);
  QueltFieldRefs field = Factory::Field(writing, "Field", "", "chat.placeholder");
  field.root.node().Child("Label")->SetActive(false);
  Factory::Size(field.root, 0, 44, 1);
  Factory::Size(field.input, -1, 44);
  field.input.limit = static_cast<int>(Chat::Longest);
  field.input.submitted.Listen(this, &ChatManager::Submitted);
  field_ = field.input;
  QueltButton& send =
      Factory::IconButton(writing, "Send", 0xE163, "chat.send.tip", ControlSize::Medium, ButtonVariant::Primary);
  send.clicked.Listen(this, &ChatManager::OnClickSendMessage);
}

// Gives what the editing tools take, in canvas units: x is the right edge of the selected thing's
// card, or 0 without one, and y the height to stay above. Screen pixels are divided by the canvas
// scale, so an edge at 900 with a scale of 1.5 becomes 600.
Vector2 ChatManager::TakenByTools() const {
  constexpr float Gap = 12, Mode = 50;  // in the middle, words stand above the bar
  if (DeviceManager::IsMobile() || !QueltEditPresenter::IsEditing()) return {};
  const float bottom = Quelt::Editing::EditBar::Top() + Gap;
  const ObjectPanel* thing = QueltInspectorTabs::Selected() ? ObjectPanel::Instance.Get() : nullptr;
  if (!thing) return {0, bottom};
  const Box& card = *thing->node().Child("Card")->Get<Box>();
  return {QueltScreen::ScreenCorners(card)[2].x / Canvas::Of(*panel_)->Scale(), bottom + Mode};
}

bool ChatManager::IsSeen() {
  if (!IsOpen()) return false;
  const Node& card = *Instance->card_;
  if (card.parent() != Instance->panel_.Get()) return true;  // on the wrist
  const auto corners = QueltScreen::ScreenCorners(*card.Get<Box>());
  const Vector3 middle = (corners[0] + corners[2]) * 0.5f;
  // What is hit at the middle of the card decides: something outside the card means that it is
  // covered, while no hit at all counts as seen.
  const Hit hit = Hits::First({middle.x, middle.y});
  return !hit || hit.node->IsBelow(card);
}

// The chat stands where the card of tools does, beside the panel of a selected thing, and above the bar for editing. On
// phones it ends above the stick for walking.
void ChatManager::Place() {
  constexpr float Below = 20;
  const float top = DeviceManager::IsMobile() ? 100 : 156;  // a phone has room for a few lines only
  const auto* controls = PCPlayerUiManager::Instance.Get();
  const Node* stick = controls && controls->movean ? &controls->movean->node() : nullptr;
  // Noted before the early return below, so that OnLateFrame calls Place again only after a
  // change, even when the card hangs elsewhere.
  taken_ = TakenByTools();
  // Where the walking stick shows, the floor is its upper edge and a gap: 300 pixels at a scale of
  // 1.5 give 200, plus 20. Otherwise the editing bar counts, with 20 as the least.
  const float floor = stick && stick->shown()
                          ? Below + QueltScreen::ScreenCorners(*stick->Get<Box>())[1].y / Canvas::Of(*panel_)->Scale()
                          : std::max(Below, taken_.y);
  const float growth = QueltSharedHud::Growth(), whole = panel_->Get<Box>()->height();
  if (card_->parent() != panel_.Get()) return;  // a headset shows it elsewhere
  Box& card = *card_->Get<Box>();
  constexpr float BesideThing = 14;
  Vector2 corner = QueltSharedHud::BesideRail(top);
  if (taken_.x > 0) corner.x = std::max(corner.x, taken_.x + BesideThing);
  // The card hangs from the top edge, so corner.y is negative further down. For whole 1000,
  // corner.y -156, floor 20 and growth 1.25, (1000 - 156 - 20) / 1.25 gives 659.2 units, which the
  // scale below turns back into 824. Highest caps the units.
  card.SetAnchoredPosition(corner).SetSize({Width, std::min(Highest, (whole + corner.y - floor) / growth)});
  card.node().SetLocalScale(One * growth);
}

void ChatManager::OnClickChat(bool open) {
  if (open == IsOpen()) return;
  writesOn_ = false;
  if (ChatPhotonManager* carrier = ChatPhotonManager::Instance.Get()) {
    carrier->unread = 0;
    if (open) DismissNotices(*carrier);
  }
  if (open) Place();  // before it rises to there
  panel_->SetActive(open);
  if (!open) return QueltSharedHud::Refresh();
  // Heights are read next, and the panel was inactive until now, so the layout has to be brought
  // up to date first.
  Layout::Update();
  constexpr float Icon = 82;  // with the gaps around it: where there is no room for all, the words come first
  const float words = Layout::Preferred(*nothing_->Child("Line")->Get<Box>(), 1);
  nothing_->Child("Plate")->SetActive(words + Icon <= nothing_->Get<Box>()->height());
  // Zero makes OnLateFrame build the newest rows afresh; it is called by hand so that scrolling
  // down finds them.
  end_ = 0;
  OnLateFrame();
  scrollDownDirectly();
  if (DeviceManager::IsDesktop()) field_->StartTyping();
  QueltSharedHud::Refresh();
}

void ChatManager::OnClickSendMessage() {
  if (Text::IsBlank(field_->text())) return;
  if (ChatPhotonManager* carrier = ChatPhotonManager::Instance.Get()) carrier->Write(field_->text());
  field_->SetText("");
  scrollDownDirectly();
}

void ChatManager::Submitted(const std::string&) {
  OnClickSendMessage();
  // The next OnLateFrame takes the field up again; opening or closing the chat drops this wish.
  writesOn_ = true;
}

// Position 0 is the lower end. With 500 units of overflow, up to 50 from the end still count as
// being there.
bool ChatManager::AtEnd() const { return scroll_->Overflow().y <= 1 || scroll_->position().y <= NearEnd; }

void ChatManager::scrollDownDirectly() {
  Layout::Rebuild(*rows_);
  scroll_->Stop();
  scroll_->SetPosition({0, 0});
}

// ---- the messages

void ChatManager::OnLateFrame() {
  ChatPhotonManager* carrier = ChatPhotonManager::Instance.Get();
  if (!IsOpen() || !carrier) return;
  if (TakenByTools() != taken_) Place();
  // While something covers the open chat, new messages stay unread.
  if (carrier->unread && IsSeen()) {
    carrier->unread = 0;
    DismissNotices(*carrier);
  }
  if (std::exchange(writesOn_, false) && !field_->typing()) field_->StartTyping();
  const auto& messages = carrier->messages;
  if (end_ != messages.size()) {
    // Asked before rows are added, which would move the end.
    const bool follows = AtEnd();
    // After a burst, or when it opens, only the newest are built.
    if (end_ == 0 || messages.size() - end_ > AtFirst) {
      // A list that has become shorter than end_ gets here as well, because the unsigned
      // difference wraps to a huge number.
      ShowFrom(messages.size() > AtFirst ? messages.size() - AtFirst : 0);
    } else {
      while (end_ < messages.size()) AddRow(messages[end_++]);
    }
    if (follows) scrollDownDirectly();
  }
  if (nothing_->active() != messages.empty()) nothing_->SetActive(messages.empty());
  if (const bool up = !AtEnd(); arrow_->active() != up) arrow_->SetActive(up);
}

void ChatManager::ShowFrom(size_t first) {
  const auto& messages = ChatPhotonManager::Instance->messages;
  // These are the units hidden below the view, kept while rows are added above. An overflow of 400
  // at position 0.5 gives 200; if the overflow grows to 700, the position becomes 200 / 700, about
  // 0.29.
  const float below = scroll_->Overflow().y * scroll_->position().y;  // what is seen stays where it is
  // Goes over a copy of the children, because destroying a row changes the list itself.
  for (Node* row : std::vector<Node*>(rows_->node().children().begin(), rows_->node().children().end())) {
    if (!(earlier_ == row)) DestroyNow(*row);
  }
  first_ = first;
  earlier_->SetActive(first > 0);
  // Leaves end_ at the length of the list, so OnLateFrame finds nothing more to add.
  for (end_ = first; end_ < messages.size(); ++end_) AddRow(messages[end_]);
  Layout::Rebuild(*rows_);
  if (const float over = scroll_->Overflow().y; over > 0) scroll_->SetPosition({0, Clamp01(below / over)});
}

Label& ChatManager::FillRow(Node& row, std::string_view sender, std::string_view text, bool mine, float widest) {
  Factory::Column(row, 2, {}, mine ? Align::UpperRight : Align::UpperLeft).SetExpand(false, false);
  Image& plate = Factory::Panel(row, "Plate", ColorRole::Background, 10);
  Quelt::Creator::PlayPaper::Under(plate.node());  // as what people say in the room
  plate.node().Get<QueltThemedImage>()->SetRole(mine ? ColorRole::SurfaceSunken : ColorRole::Surface);
  Factory::Column(plate, 0, {10, 10, 6, 7})
      .SetExpand(false, false);  // as wide as its words: one's own end at the right
  Label& words = Factory::Text(plate, "Words", TextRole::Body);
  words.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);  // it counts more than who said it
  QueltChatWords::Message(&words, sender, text);
  if (QueltChatWords::ReadsRightToLeft(text)) words.SetAlign(AlignX::Right, AlignY::Top);
  words.SetWrap(true);
  // Needs the text set above. The width is rounded up so that the last word isn't pushed to a new
  // line: 120.3 becomes 121, while 350 with a widest of 214 stays at 214 and wraps.
  Factory::Size(words, std::min(std::ceil(words.Preferred().x), widest));
  return words;
}

// Needs the column that FillRow puts on the row, so FillRow has to run first. The padding keeps
// the words clear of the face, which is taken out of the column and placed by its anchors.
void ChatManager::PutBeside(Node& row, Box& face) {
  row.Get<ColumnLayout>()->SetPadding({FaceSize + FaceGap, 0, 0, 0});
  CreatorUI::Loose(face);
  face.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({0, -4}).SetSize({FaceSize, FaceSize});
}

// The time stands once below what was said in the same minute.
void ChatManager::AddRow(const ChatPhotonManager::Message& message) {
  const std::string time = message.Time();
  if (const auto& before = rows_->node().children(); !before.empty()) {
    // The Earlier button may be the row before and has no Time, hence the check. Of three messages
    // with the same time, only the last keeps it shown.
    Node* said = before.back()->Child("Time");
    if (said && said->Get<Label>()->text() == time) said->SetActive(false);
  }
  Node& row = Factory::Rect(*rows_, "Message").node();
  const float widest = message.mine ? RowText : OthersText;
  Label& words = FillRow(row, message.mine ? "" : message.sender, message.text, message.mine, widest);
  if (!message.mine) AddFace(row, message);
  if (IsLink(message.text)) {
    words.SetText("<u>" + words.text() + "</u>");
    words.pointerTarget = true;
    words.node().Add<Button>([&](Button& link) {
      link.target = words;
      // Copies the text, so the click doesn't depend on the message still being in the carrier's
      // list.
      link.clicked.Listen(Action<>([text = message.text] { Follow(text).Forget(); }));
    });
  }
  Factory::Text(row, "Time", TextRole::Caption, "", time);
}

/*
 * Runs the window in which a talking character is made, from the choice of its look to its place
 * in the room. One instance at a time is held in `open`, and opening the menu again replaces it.
 * The picker and the form take turns in the same column, while the stage beside them shows the
 * previewed look and plays the gesture being tried. The widgets themselves hold what was entered:
 * Data() collects it, CheckFields() judges it, and Save() either returns to the form with the
 * faults marked or closes the window and places the character.
 */
#include "app/activity/talkers/NPC_UI_Manager.h"

#include "app/activity/talkers/NPC_Creator.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/WayBack.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/network/UnsavedForm.h"
#include "base/Text.h"
#include "content/people/FaceExpression.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
// Both distance sliders run from 1 to this and begin at half of it, 5, which is also the default
// in NPC_Data.
constexpr float MostMetres = 10;
constexpr float LowParts = 400;  // of its parts' height, in a low window
PerRun<Own<NPC_UI_Manager>> open;
}  // namespace

bool NPC_UI_Manager::IsOpen() { return bool(*open); }
void NPC_UI_Manager::OnCloseMenu() { *open = nullptr; }
// Build() has to come before ShowLooks(), which uses the picker, the form and the window that
// Build() makes.
void NPC_UI_Manager::OnOpenMenu() {
  *open = ::Make<NPC_UI_Manager>();
  (*open)->Build();
  (*open)->ShowLooks(true);
  (*open)->modal_->Show(true);
}

void NPC_UI_Manager::Build() {
  modal_ = CreatorUI::MakeModal("NpcCreator", "npc.title", 980, 720);
  // Closing goes through Leave(), so that written text isn't dropped without a question.
  modal_->Closing.Listen(Action<>(this, [this] { Leave().Forget(); }));
  modal_->FillWindow();
  Box& row = CreatorUI::Row(modal_->body->node(), "Parts", 18, -1, Align::UpperLeft);
  Factory::Stretch(row);
  Box& stage = CreatorUI::Card(row, "Stage", ColorRole::SurfaceSunken, 14, 0, 0);
  LitStage::Paint(*stage.node().Get<Image>(), 14);
  Factory::Size(stage, 400, 600, 0).SetMinHeight(LowParts);
  stage_ = QueltMotionPreview::Make(stage.node(), 800, 1200);
  // Success and failure both have to reach OnBody(): the picker locks its buttons while a look
  // loads and unlocks them only on an answer.
  stage_->BodyReady.Listen(this, [this] { OnBody(true); });
  stage_->BodyFailed.Listen(this, [this] { OnBody(false); });
  Box& side = CreatorUI::Column(row, "Side", 0);
  Factory::Size(side, -1, 600, 1).SetMinHeight(LowParts);
  looks_ = QueltNpcLookPicker::Create(side);
  looks_->Previewed.Listen(this, &NPC_UI_Manager::PreviewLook);
  looks_->Chosen.Listen(this, &NPC_UI_Manager::OnLookChosen);
  BuildForm(side);
}

void NPC_UI_Manager::BuildForm(Node& parent) {
  Box& form = CreatorUI::Column(parent, "Form", 10);
  Factory::Size(form, -1, 600, 1).SetMinHeight(LowParts);
  form_ = form.node();
  const CreatorUI::List list = CreatorUI::Scroll(form, "Fields");
  Factory::Size(list.view.node(), -1, 500, 1).SetMinHeight(0);
  Node& page = list.content.node();
  page.name = "NpcFields";
  // Save() gives false for wrong fields as well as for a failed placing, and true only once the
  // character was made.
  unsaved_ = page.Add<UnsavedForm>([this](UnsavedForm& made) {
    made.isChanged = [this] { return IsWritten(); };
    made.save = [this] { return Save(); };
  });
  name_ = CreatorUI::Field(CreatorUI::LabelledRow(page, "npc.name"), "", "", {});
  name_->limit = NPC_Creator::LongestName;
  // Only the label is rounded. A slider at 4.6 reads as 5, while Data() passes on 4.6.
  const auto metres = [](float value) { return QueltLoc::Get("npc.metres", {std::to_string(std::lround(value))}); };
  talkDistance_ = CreatorUI::SliderRow(page, "npc.talkDistance", 1, MostMetres, MostMetres / 2, metres, {}, 170);
  hearDistance_ = CreatorUI::SliderRow(page, "npc.hearDistance", 1, MostMetres, MostMetres / 2, metres, {}, 170);
  onMap_ = CreatorUI::SwitchRow(page, "npc.onMap", "", false, {});
  // The position in the list is stored as the value, so the keys must stand in the order of the
  // enums in NPC_Data: "npc.order.all" is 0, as SequenceAll is.
  const auto choice = [&](const char* key, std::initializer_list<const char*> keys) {
    std::vector<std::string> names;
    for (const char* one : keys) names.push_back(QueltLoc::Get(one));
    return Ref<DropDown>(CreatorUI::Dropdown(CreatorUI::LabelledRow(page, key), names, 0, {}));
  };
  order_ = choice("npc.order", {"npc.order.all", "npc.order.random"});
  language_ = choice("npc.language", {"npc.language.en", "npc.language.fr"});
  // With a French interface the character starts out speaking French, too; Fr is 1, the second
  // entry of the list.
  if (QueltLoc::Language() == "fr") language_->SetQuietly(NPC_Data::Fr);
  messagesHolder_ = CreatorUI::Column(page, "Messages", 10).node();
  CreatorUI::Button(page, "npc.addMessage", ButtonVariant::Secondary, "add", {this, [this] { AddMessageField(); }},
                    ControlSize::Small);
  error_ = CreatorUI::Words(form, "", TextRole::Caption, ColorRole::Danger);
  error_->node().name = "Wrong";
  Box& footer = CreatorUI::Row(form, "Footer", 10, 44);
  Factory::FillWidth(
      CreatorUI::Button(footer, "npc.chooseLook", ButtonVariant::Ghost, "person", {this, [this] { ShowLooks(true); }})
          .node());
  Factory::FillWidth(
      CreatorUI::Button(footer, "npc.create", ButtonVariant::Primary, "check", {this, &NPC_UI_Manager::OnClickCreate})
          .node());
  // The form starts with one message. As that card gets no remove button, messages_ stays filled
  // from here on.
  AddMessageField();
}

void NPC_UI_Manager::ShowLooks(bool looks) {
  if (looks)
    looks_->Open();
  else
    looks_->Close();
  form_->SetActive(!looks);
  // There is a way back to the form only if a look was chosen before. The first time avatarLink_
  // is empty, and the person has to pick one to go on.
  const bool changes = looks && !avatarLink_.empty();
  WayBack::ToPage(*modal_, "npc.message", changes ? Action<>(this, &NPC_UI_Manager::KeepLook) : Action<>());
}

// ---- its look

void NPC_UI_Manager::PreviewLook(const std::string& url) {
  // The stage's events don't say which look they are about, so the link is noted before Show() for
  // OnBody() to hand to the picker.
  previewedLink_ = url;
  stage_->Show(url, NPC_Creator::Height);
}
void NPC_UI_Manager::OnBody(bool stands) { looks_->Loaded(previewedLink_, stands); }
void NPC_UI_Manager::OnLookChosen(const std::string& url) {
  avatarLink_ = url;
  ShowLooks(false);
}
void NPC_UI_Manager::KeepLook() {
  // The stage may still show a look that was only previewed. With A chosen and B previewed, A is
  // put back. The picker ignores the answer for A, since that isn't the look it last asked for.
  if (previewedLink_ != avatarLink_) PreviewLook(avatarLink_);
  ShowLooks(false);
}

// ---- what it says

void NPC_UI_Manager::AddMessageField() {
  Box& card = CreatorUI::Card(*messagesHolder_, "Message");
  Message message{.row = card.node()};
  Box& head = CreatorUI::Row(card, "Head", 8, 30);
  message.title = CreatorUI::Words(head, "", TextRole::BodyStrong);
  Factory::FillWidth(message.title->node());
  // The first card can't be removed. The others remember their node instead of a number, because
  // numbers shift when an earlier card goes.
  if (!messages_.empty())
    CreatorUI::IconButton(head, "Remove", "delete", "npc.removeMessage.tip",
                          {&card, [this, row = Ref<Node>(card.node())] { RemoveMessageField(*row); }},
                          ControlSize::Small);
  message.text = CreatorUI::Area(card, "npc.message", "", {}, 72);
  message.text->limit = NPC_Creator::LongestMessage;
  Box& row = CreatorUI::Row(card, "Choices", 8, 38);
  // The position in the list of expressions is stored in the message and also cast to a Mood for
  // the stage, so its order must fit NPC_Expression and Mood alike.
  std::vector<std::string> expressions, gestures;
  for (const char* key :
       {"npc.expression.normal", "npc.expression.happy", "npc.expression.angry", "npc.expression.sad"})
    expressions.push_back(QueltLoc::Get(key));
  // Labels count from 1, values from 0: the entry labelled 11 is stored as 10, which keeps
  // animation below Gestures.
  for (int i = 1; i <= NPC_Message::Gestures; ++i)
    gestures.push_back(QueltLoc::Get("npc.animation", {std::to_string(i)}));
  message.expression = CreatorUI::Dropdown(
      row, expressions, 0, {this, [this](int expression) {
                              // Before a body stands on the stage there is no face to change; the
                              // choice is still kept in the dropdown.
                              if (stage_->Body())
                                FaceExpression::Of(*stage_->Body()).Show(static_cast<FaceExpression::Mood>(expression));
                            }});
  // A change in any card plays the message being tried again, which need not be the one in this
  // card. If none is being tried, the choice is just kept.
  message.animation = CreatorUI::Dropdown(row, gestures, 0, {this, [this](int) {
                                                               if (playing_ >= 0)
                                                                 TryGesture(static_cast<size_t>(playing_));
                                                             }});
  Factory::FillWidth(message.expression->node());
  Factory::FillWidth(message.animation->node());
  message.play = CreatorUI::IconButton(row, "Play", "play_arrow", "npc.play.tip",
                                       {&card, [this, it = Ref<Node>(card.node())] {
                                          // The index is looked up at the press, since cards above
                                          // may have gone in the meantime. Pressing the message
                                          // that plays sets playing_ to -1 and stops it; pressing
                                          // another moves playing_ there. TryGesture() reads
                                          // playing_, so it comes last.
                                          const size_t index = IndexOf(*it);
                                          playing_ = playing_ == static_cast<int>(index) ? -1 : static_cast<int>(index);
                                          TryGesture(index);
                                        }});
  messages_.push_back(std::move(message));
  NameMessages();
}

size_t NPC_UI_Manager::IndexOf(const Node& row) const {
  // A row that isn't in the list gives messages_.size(), so callers must pass the row of a card
  // that is still in it.
  return static_cast<size_t>(std::ranges::find(messages_, &row, [](const Message& one) { return one.row.Get(); }) -
                             messages_.begin());
}

void NPC_UI_Manager::RemoveMessageField(Node& row) {
  // Indexes behind the removed card move down by one, so playing_ could point to the wrong
  // message; trying is stopped instead. The entry leaves messages_ before the buttons and titles
  // are refreshed, so that only the remaining cards are touched.
  playing_ = -1;
  messages_.erase(messages_.begin() + static_cast<ptrdiff_t>(IndexOf(row)));
  TryGesture(0);  // none: the buttons of the others say so, too
  Destroy(row);
  row.SetActive(false);
  NameMessages();
}

void NPC_UI_Manager::NameMessages() {
  // Numbered afresh after each addition or removal: when the second of three goes, the third
  // becomes number 2.
  for (size_t i = 0; i < messages_.size(); ++i)
    messages_[i].title->SetText(QueltLoc::Get("npc.messageNumber", {std::to_string(i + 1)}));
}

// It goes on until it is stopped.
void NPC_UI_Manager::TryGesture(size_t message) {
  // Each button is set, not just the pressed one, because starting one message has to turn the
  // stop sign of another back.
  for (size_t i = 0; i < messages_.size(); ++i)
    messages_[i].play->ShowPicture(static_cast<int>(i) == playing_ ? "stop" : "play_arrow");
  // While playing_ is negative, `message` isn't used as an index, so RemoveMessageField() can pass
  // 0. Otherwise it equals playing_, and a stored gesture of 3 plays "talk3".
  stage_->Play(playing_ < 0 ? "" : "talk" + std::to_string(messages_[message].animation->value()));
}

// ---- into the room

NPC_Data NPC_UI_Manager::Data() const {
  // Texts are trimmed here, before CheckFields() counts them: a name of two letters with spaces
  // around it is still too short. The dropdown positions go in as the enum values.
  NPC_Data data{.npc_Language = language_->value(),
                .npc_Name = Text::Trim(name_->text()),
                .avatarURL = avatarLink_,
                .npc_messages_order = order_->value(),
                .showInMap = onMap_->isOn(),
                .talkDetectionRadius = talkDistance_->value(),
                .hearRadius = hearDistance_->value()};
  for (const Message& message : messages_)
    data.messages.push_back(
        {Text::Trim(message.text->text()), message.animation->value(), message.expression->value()});
  return data;
}

std::string NPC_UI_Manager::CheckFields(const NPC_Data& data) {
  // Only the first fault is told, in the order name, look, messages.
  if (Text::Length(data.npc_Name) < ShortestName) return QueltLoc::Get("npc.nameShort", {std::to_string(ShortestName)});
  if (data.avatarURL.empty()) return QueltLoc::Get("npc.needLook");
  if (data.messages.empty()) return QueltLoc::Get("npc.needMessage");
  const bool tooShort = std::ranges::any_of(
      data.messages, [](const NPC_Message& one) { return Text::Length(one.message) < ShortestMessage; });
  return tooShort ? QueltLoc::Get("npc.messagesShort", {std::to_string(ShortestMessage)}) : "";
}

void NPC_UI_Manager::OnClickCreate() { Save().Forget(); }

bool NPC_UI_Manager::IsWritten() const {
  // Only the name and the messages count. A chosen look, a moved slider or a switched toggle alone
  // doesn't bring up the question.
  return !Text::IsBlank(name_->text()) ||
         std::ranges::any_of(messages_, [](const Message& one) { return !Text::IsBlank(one.text->text()); });
}

Task<> NPC_UI_Manager::Leave() {
  // While the question was open, this window may have been closed or replaced, for instance by
  // Save(), which empties `open` itself. The comparison keeps a newer window from being closed
  // instead.
  if (co_await unsaved_->MayClose() && *open == this) OnCloseMenu();
}

// In front of who made it, looking at them.
Task<bool> NPC_UI_Manager::Save() {
  // Everything is read out now, because the widgets go with the window further down.
  NPC_Data data = Data();
  const std::string wrong = CheckFields(data);
  error_->SetText(wrong);
  if (!wrong.empty()) {
    // The error text lies in the form, and Save() can also come from closing the window while the
    // picker is shown. Each field that is too short is then marked, although the text names only
    // the first fault.
    ShowLooks(false);
    if (Text::Length(data.npc_Name) < ShortestName) UI::QueltField::Refuse(*name_);
    for (const Message& one : messages_) {
      if (Text::Length(Text::Trim(one.text->text())) < ShortestMessage) UI::QueltField::Refuse(*one.text);
    }
    co_return false;
  }
  modal_ = nullptr;  // this object stays until the character stands there; its window goes at once
  // After this, only locals are used and no member is touched.
  OnCloseMenu();
  const CreatorEdit::Spot spot = RoomyFloor::NewSpot();
  // Copied for the notice, because `data` is moved into Place(). The half turn makes the character
  // face back: a spot heading of 30 gives 210.
  const std::string name = data.npc_Name;
  const bool made = bool(co_await NPC_Creator::Place(std::move(data), spot.place, spot.heading + 180));
  if (made)
    UI::QueltToasts::Success(QueltLoc::Get("npc.created", {name}));
  else
    UI::QueltToasts::ShowKey("npc.createFailed", UI::ToastKind::Error);
  co_return made;
}

}  // namespace Quelt::Creator

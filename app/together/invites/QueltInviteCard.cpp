#include "app/together/invites/QueltInviteCard.h"

#include "app/home/lists/HomePanels.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/making/panels/CreatorPicture.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Invites {

using namespace Creator;
using Factory = UI::QueltUIFactory;

namespace {
constexpr float PictureHeight = 150;
}

void QueltInviteCard::Boot() {
  Canvas& canvas = CreatorUI::Canvas("QueltInviteCard", Order);
  live_ = canvas.node().Add<QueltInviteCard>();
  QueltInvites::Received->Listen(live_.Get(), &QueltInviteCard::Hear);
  HomeBuilt->Listen(live_.Get(), &QueltInviteCard::AskAgain);
}

void QueltInviteCard::AskAgain(Node&, Node&) {
  if (card_) return;
  waiting_ = QueltInvites::Instance->pending;
  Next();
}

void QueltInviteCard::Hear(const SceneInvitation& invitation) {
  waiting_.push_back(invitation);
  if (!card_) Next();
}

void QueltInviteCard::Next() {
  if (waiting_.empty()) return;
  shown_ = waiting_.front();
  waiting_.erase(waiting_.begin());
  until_ = Clock::RealTime() + ShownSeconds;
  Build();
}

void QueltInviteCard::Build() {
  const bool phone = DeviceManager::IsMobile(), inRoom = Multiplayer::InRoom();
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::Surface, 18, 18, 12);
  CreatorUI::Edge(card, CreatorUI::Alpha(CreatorUI::C(ColorRole::Accent), 0.55f));
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  const Vector2 corner = phone ? Vector2{0.5f, 1} : Vector2{1, 1};
  card.SetAnchors(corner).SetPivot(corner).SetSize({phone ? 620.0f : 440.0f, 200});
  card.SetAnchoredPosition(phone ? Vector2{0, -96} : Vector2{-40, inRoom ? -344.0f : -116.0f});
  card_ = card;
  if (!shown_.sceneImage.empty()) {
    Image& frame = Factory::Panel(card, "Picture", ColorRole::SurfaceSunken, 12);
    Factory::Size(frame, -1, PictureHeight, 1);
    CreatorPicture::Show(frame, shown_.sceneImage, {.icon = 40, .covers = true});
  }
  Box& head = CreatorUI::Row(card, "Head", 12, -1, Align::UpperLeft);
  CreatorUI::Initials(head, shown_.SenderName(), 44);
  Box& words = CreatorUI::Column(head, "Words", 2);
  Factory::Size(words, 0, -1, 1);
  CreatorUI::Overline(words, "invites.card.kicker");
  auto line = [](Node& parent, const std::string& text, TextRole role, ColorRole colour, int lines) {
    CreatorUI::Words(parent, text, role, colour).SetWrap(true).SetMaxLines(lines).SetOverflow(Overflow::Ellipsis);
  };
  line(words, QueltLoc::Get("invites.card.title", {shown_.SenderName()}), TextRole::BodyStrong, ColorRole::TextPrimary,
       2);
  line(words,
       QueltLoc::Get("invites.card.scene", {shown_.SceneName()}) + " · " +
           QueltLoc::Get(shown_.IsTraining() ? "invites.mode.training" : "invites.mode.learning"),
       TextRole::BodySmall, ColorRole::TextSecondary, 2);
  CreatorUI::IconButton(head, "Later", "close", "invites.card.later", {this, &QueltInviteCard::Hide},
                        ControlSize::Small);
  if (!shown_.message.empty()) {
    Box& message = CreatorUI::Card(card, "Message", ColorRole::SurfaceSunken, 12, 12, 0);
    line(message, shown_.message, TextRole::BodySmall, ColorRole::TextPrimary, 4);
  }
  if (inRoom) CreatorUI::Hint(card, "invites.card.leave");
  Box& buttons = CreatorUI::Row(card, "Buttons", 10, 40);
  CreatorUI::Spring(buttons);
  decline_ = CreatorUI::Button(buttons, "invites.refuse", ButtonVariant::Ghost, "",
                               {this, [this] { Answer(QueltInvites::Answering::Refuse); }});
  join_ = CreatorUI::Button(buttons, "invites.join", ButtonVariant::Primary, "arrow_forward",
                            {this, [this] { Answer(QueltInvites::Answering::Accept); }});
  card.node().Add<UI::QueltAppear>();
}

void QueltInviteCard::Hide() {
  if (card_) Destroy(card_->node());
  card_ = nullptr;
  Next();
}

void QueltInviteCard::OnFrame() {
  const QueltInvites* invites = QueltInvites::Instance.Get();
  if (!card_ || !invites) return;
  const bool busy = invites->IsBusy(shown_);
  const bool open = std::ranges::find(invites->pending, shown_.id, &SceneInvitation::id) != invites->pending.end();
  if (!busy && (!open || Clock::RealTime() > until_)) Hide();
}

Task<> QueltInviteCard::Send(QueltInvites::Answering how) {
  const Ref<Box> card = card_;
  join_->SetInteractable(false);
  decline_->SetInteractable(false);
  if (how == QueltInvites::Answering::Accept) UI::LocalizedText::Say(join_->label.Get(), "invites.joining");
  const QueltInvites::Result result = co_await QueltInvites::Instance->Answer(shown_, how);
  if (!result.ok && !result.words.empty())
    UI::QueltToasts::Show(result.words, result.reason == "not_pending" ? UI::ToastKind::Info : UI::ToastKind::Error);
  if (Ended() || !card || !(card_ == card.Get())) co_return;
  if (result.ok || result.reason == "not_pending") co_return Hide();
  join_->SetInteractable(true);
  decline_->SetInteractable(true);
  UI::LocalizedText::Say(join_->label.Get(), "invites.join");
}

}  // namespace Quelt::Invites

/*
 * Shows one card at a time in a single window that is built on first use and then kept. Show sets
 * the card and draws it; Draw clears the body and the footer and builds them anew from the card's
 * block, so turning a picture, a new language or a changed card just draws again. The voice lives
 * beside the window: Hide lets it play on, while Close, showing another card or leaving the room
 * ends it.
 */
#include "app/activity/cards/InfoCard.h"

#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "engine/film/FilmPlayer.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int Order = 29002;
constexpr float CardWidth = 560, PicturesHeight = 280;

PerRun<Own<InfoCard>> window;

}  // namespace

InfoCard& InfoCard::Window() {
  if (!*window) {
    window = Make<InfoCard>();
    InfoCard& made = *window.Get();
    made.modal_ = CreatorUI::MakeModal("QueltInfoCard", "", CardWidth, 0, true, Order);
    PlayPaper::Under(*made.modal_);
    made.modal_->InPlay();
    made.modal_->Closing.Listen(Action<>(&InfoCard::Close));
    QueltLoc::Changed().Listen(Action<>(&made, [&made] {
      if (IsOpen()) made.Draw();
    }));
    // A voice may go on after its card was closed, but not outside the room.
    QueltCreatorNet::InRoomChanged->Listen(Action<bool>(&made, [&made](bool in) {
      if (!in) made.StopVoice();
    }));
  }
  return *window.Get();
}

void InfoCard::Show(QueltInfo& card) {
  InfoCard& shown = Window();
  if (shown.card_ != &card) shown.StopVoice();  // it reads another one
  shown.card_ = card;
  // Another visit starts at the first picture, even for the same card; a redraw through Changed
  // keeps the place.
  shown.at_ = 0;
  shown.Draw();
  shown.modal_->Show(true);
}

bool InfoCard::IsOpen() { return *window && (*window)->modal_->IsShown(); }
bool InfoCard::Shows(const QueltInfo& card) { return IsOpen() && (*window)->card_ == &card; }

void InfoCard::Close() {
  // May be asked before any card was shown, when there is no window yet.
  if (!*window) return;
  (*window)->Hide();
  (*window)->StopVoice();
}

void InfoCard::Changed(const QueltInfo& card) {
  if (Shows(card)) (*window)->Draw();
}

// The voice plays on: Close is what also stops it.
void InfoCard::Hide() { modal_->Show(false); }

// If the card has been deleted meanwhile, the text that was read last stays.
void InfoCard::Draw() {
  if (!card_) return;
  Node& body = *modal_->body;
  CreatorUI::Clear(body);
  const InfoBlock& block = card_->block();
  modal_->title->SetText(card_->Title());
  if (!block.pictures.empty()) AddPictures(body, block.pictures);
  const std::string text = block.text.Get();
  Label& words = text.empty() ? CreatorUI::Label(body, "info.noText", TextRole::Body, ColorRole::TextMuted)
                              : CreatorUI::Words(body, text, TextRole::Body);
  words.SetWrap(true);
  words.node().name = "Text";
  AddFooter();
}

void InfoCard::AddPictures(Node& body, const std::vector<std::string>& pictures) {
  Box& panel = Factory::Panel(body, "Pictures", ColorRole::SurfaceSunken, 14).box();
  Factory::Size(panel, -1, PicturesHeight, 1, 0);
  // The list may have become shorter since the last drawing, so the place is pulled back to its
  // end. Draw calls this only when there are pictures; with none, size() - 1 would wrap round to a
  // huge number.
  at_ = std::min(at_, pictures.size() - 1);
  CreatorPicture::Show(panel, pictures[at_], {.inset = 8, .icon = 48, .longest = 0});
  if (pictures.size() < 2) return;
  auto arrow = [&](const char* name, const char* icon, const char* tip, int by) {
    const float side = by < 0 ? 0 : 1;
    QueltButton& button = CreatorUI::IconButton(panel, name, icon, tip, {this, [this, by] { Turn(by); }},
                                                ControlSize::Medium, ButtonVariant::Secondary);
    // A step of -1 gives the left edge and an offset of 12, a step of 1 the right edge and -12, so
    // both arrows stand 12 units inside the panel.
    button.node().Get<Box>()->SetAnchors({side, 0.5f}).SetPivot({side, 0.5f}).SetAnchoredPosition({by * -12.0f, 0});
  };
  arrow("Previous", "chevron_left", "info.previous.tip", -1);
  arrow("Next", "chevron_right", "info.next.tip", 1);
  const std::string place = std::to_string(at_ + 1) + " / " + std::to_string(pictures.size());
  Box& pill = CreatorUI::Pill(panel, place, {0, 0, 0, 0.55f}, {1, 1, 1, 1});
  Factory::Size(pill, 56, 26);
  pill.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 12}).SetSize({56, 26});
}

void InfoCard::Turn(int by) {
  if (!card_ || card_->block().pictures.empty()) return;
  const size_t count = card_->block().pictures.size();
  // Adding count first keeps the unsigned sum right: from place 0 of 3, a step of -1 gives (0 + 3
  // - 1) % 3 = 2, the last picture, and from 2 a step of 1 gives 0.
  at_ = (at_ + count + static_cast<size_t>(by)) % count;
  Draw();
}

void InfoCard::AddFooter() {
  Node& footer = *modal_->footer;
  CreatorUI::Clear(footer);
  const InfoBlock& block = card_->block();
  const bool plays = !EditMode::IsOn();
  if (!block.sound.value_or("").empty()) {
    CreatorUI::Button(footer, "info.readAloud", ButtonVariant::Secondary, "volume_up",
                      {this, [this, link = *block.sound] { ReadAloud(link).Forget(); }}, ControlSize::Medium,
                      "info.readAloud.tip");
  }
  if (auto* film = card_->node().Below<QueltGrowPrompt>(); plays && film && card_->node().Below<FilmPlayer>()) {
    CreatorUI::Button(footer, "info.watch", ButtonVariant::Secondary, "play_arrow",
                      {film,
                       [film, this] {
                         Hide();
                         film->Open();
                       }},
                      ControlSize::Medium, "info.watch.tip");
  }
  CreatorUI::Spring(footer);
  // Either the player has the clue already or may keep the card, never both. While editing neither
  // is offered.
  if (plays && card_->HasClue()) {
    const Color green = UI::QueltPaper::At(footer, ColorRole::Success);
    CreatorUI::Pill(footer, QueltLoc::Get("info.inNotebook"), CreatorUI::Alpha(green, 0.18f), green,
                    TextRole::BodyStrong);
  } else if (plays && *Keep) {
    CreatorUI::Button(footer, "kit.keep", ButtonVariant::Secondary, "flag",
                      {this,
                       [this] {
                         // The window can outlive its card.
                         if (card_) (*Keep)(*card_);
                       }},
                      ControlSize::Medium, "kit.keep.tip")
        .node()
        .name = "Keep";
  }
  CloseButton(footer, {this, &InfoCard::Hide});
}

// ---- the voice

Task<> InfoCard::ReadAloud(std::string link) {
  // On a node of its own, apart from the window, so that hiding the window doesn't touch the
  // voice.
  if (!voice_) voice_ = Scenes::Kept().Add("QueltInfoVoice").Add<SoundSource>();
  // Loading takes time, and the number tells whether this call is still the latest. After two
  // presses the first load comes back with 1 while reading_ is 2, and gives up. StopVoice counts
  // on as well and so calls off a load that is under way.
  const int reading = ++reading_;
  Own<SoundClip> clip = co_await CreatorSounds::Load(std::move(link));
  if (!clip || !voice_ || reading != reading_) co_return;
  voice_->Stop();
  voice_->clip = clip;
  voice_->Play();
}

void InfoCard::StopVoice() {
  ++reading_;
  if (voice_) voice_->Stop();
}

}  // namespace Quelt::Creator

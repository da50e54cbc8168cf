/*
 * Fills a shelf card with one catalogue item and keeps it current. Build makes the card and wires
 * its buttons; Show then hands it an item, and Dress clears what the last one left, queues the
 * picture and draws the state. OnFrame has State look again every StateEvery seconds, and State
 * redraws only when its summary number has changed. A picture comes either from a queued Davinci
 * load, which calls Pictured, or from a preview made here, which OnFrame notices. Hiding the card
 * drops a pending load, and enabling it dresses it again if it has no sprite.
 */
#include "app/making/catalogue/QueltMediaCard.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/Davinci.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/cards/QueltLoadQueue.h"
#include "app/interface/cards/QueltThumbFill.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/QueltOnDevice.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Kind = QueltObjectKinds::Kind;
using Icons = QueltIconSprites;

namespace {

struct Look {
  Kind kind;
  std::string_view art, mark;
};
// Dress picks the row by the number of the family, so the rows must keep the order of the Family
// enum. An empty mark hides the badge.
constexpr Look Looks[]{{Kind::Model, "view_in_ar_lg", ""},
                       {Kind::Audio, "graphic_eq_lg", "volume_up"},
                       {Kind::Audio, "music_note_lg", "music_note_fill"},
                       {Kind::Image360, "panorama_photosphere_lg", "public"}};

void Active(const Component* part, bool shown) {
  if (part) part->node().SetActive(shown);
}

}  // namespace

// The picture must still carry both components, since they are destroyed without a check, so this
// is for a freshly built card and only once.
void QueltMediaCard::SeeWhole(QueltCardView& view) {
  DestroyNow(*view.picture->node().Get<QueltThumbFill>());
  DestroyNow(*view.picture->node().Get<AspectFitter>());
  QueltUIFactory::Stretch(view.picture->box(), 4);
  view.picture->SetKeepsAspect(true);
}

// Replaces the anchors that SeeWhole has set, so Build calls it second. On a plate 200 high the
// picture starts 16 above the lower edge and ends 4 below the upper one.
void QueltMediaCard::StandOnFloor(QueltCardView& view) {
  constexpr float Floor = 0.08f;  // of the plate's height: amid the boards
  view.picture->box().SetAnchors({0, Floor}, {1, 1}).SetOffsetMin({4, 0}).SetOffsetMax({-4, -4});
}

Node& QueltMediaCard::Build(Node& parent, bool whole) {
  QueltCardView& view = Quelt::Creator::ShelfCard::Build(parent, "assets.menu.addToAssets", "assets.menu.more");
  QueltTooltipTarget::Explain(&view, "library.media.card.tip");
  Active(view.folderArt.Get(), false);
  if (whole) {
    SeeWhole(view);
    StandOnFloor(view);
  }
  QueltCardFeel::On(view, view.plate.Get(), nullptr);
  view.flag->SetEnabled(false);  // most of them are in the toolbox: a word below is enough
  view.add->SetVariant(ButtonVariant::Secondary);
  auto& card = view.node().Add<QueltMediaCard>([&](QueltMediaCard& made) { made.view_ = view; });
  view.add->clicked.Listen(&card, [&card] {
    CatalogueActions::Keep(card.item_);
    // Looks at once instead of leaving the old buttons up until the next poll.
    card.State(true);
  });
  view.more->clicked.Listen(&card, [&card] {
    const auto corners = QueltScreen::ScreenCorners(card.view_->more->node().Need<Box>());
    card.Menu({corners[0].x, corners[0].y});
  });
  return view.node();
}

void QueltMediaCard::Show(const CatalogueActions::Item& item) {
  // The same item keeps its picture and its load; only the state is drawn again.
  if (item_ == item) return State(true);
  item_ = item;
  Dress();
}

void QueltMediaCard::Dress() {
  const Look& look = Looks[static_cast<size_t>(item_->family)];
  view_->title->SetTags(false).SetText(item_->Name());
  view_->badge->node().parent()->SetActive(!look.mark.empty());
  if (!look.mark.empty()) Icons::Set(view_->badgeMark.Get(), look.mark);
  view_->badgeMark->SetColor(QueltObjectKinds::Colour(look.kind, QueltThemes::Current()));
  Icons::Set(view_->art.Get(), look.art);
  // The former item's load must go before the sprite is cleared, or it could still put its picture
  // on this card.
  LetGo();
  view_->picture->SetSprite(nullptr);
  // State switches the image off for a preview, so it has to be switched on again for the next
  // item.
  view_->picture->SetEnabled(true);
  Active(view_->picture.Get(), false);
  Quelt::Creator::ShelfCard::ShowSign(*view_, true);
  BringPicture();
  // Forced, because the former item may have had the same summary number but other words, such as
  // its length. It comes last since it checks whether the picture is hidden.
  State(true);
}

// ---- its picture

bool QueltMediaCard::Generic(const std::string& picture) {
  // Links to file type icons and default models count as no picture. BringPicture then leaves the
  // sign up, and State may ask for a preview instead.
  return picture.empty() || Text::ContainsIgnoringCase(picture, "/images/fileType/") ||
         Text::ContainsIgnoringCase(picture, "/images/defaultModel") || QueltObjectKinds::NotAPicture(picture) ||
         QueltObjectKinds::Undecodable(picture);
}

void QueltMediaCard::BringPicture() {
  const std::string link = item_->record.Image.value_or("");
  if (Generic(link)) return;
  QueltLoadQueue::Request(&node().Need<Box>(), QueltLoadQueue::Job(this, [this, link, item = item_](Action<> done) {
    // The job runs later, when the card may already show something else. Even then done is called,
    // so the queue learns that the job is over.
    if (item != item_) return done();
    Davinci::get()
        ->load(link)
        .into(*view_->picture)
        .asThumbnail(MemoryOptimizer::CardThumbnailSize)
        .standing(item_->family == Library::QueltObjectLibrary::Family::Models)
        .setFadeTime(0)
        .withLoadedAction({this, &QueltMediaCard::Pictured})
        .withEndAction(std::move(done))
        .start();
  }));
}

// Runs after a load and also from OnFrame, so it goes by whether a sprite is there; without one
// the sign stays.
void QueltMediaCard::Pictured() {
  const bool there = bool(view_->picture->sprite());
  Active(view_->picture.Get(), there);
  Quelt::Creator::ShelfCard::ShowSign(*view_, !there, item_->family == Library::QueltObjectLibrary::Family::Models);
  // The picture of a sound says what it is.
  if (there && Library::QueltObjectLibrary::KindOf(item_->family) == Kind::Audio)
    view_->badge->node().parent()->SetActive(false);
}

// A picture that was still on its way when the card was hidden is asked for again.
void QueltMediaCard::OnEnable() {
  if (item_ && !view_->picture->sprite()) Dress();
}

void QueltMediaCard::LetGo() {
  // A request may still be waiting in the queue or already be loading, so both are told.
  QueltLoadQueue::Forget(node().Get<Box>());
  if (view_ && view_->picture) Davinci::release(*view_->picture);
}

Own<Sprite> QueltMediaCard::Poster() const {
  // While the picture is hidden the menu and the press get no sprite.
  return view_->picture->node().active() ? view_->picture->sprite() : Own<Sprite>();
}

// ---- how it stands

std::string QueltMediaCard::Length(float seconds) {
  // 2.46 becomes 24.6, rounds to 25 and gives 2.5; 65.4 is past the minute and is rounded to 65
  // whole seconds.
  const float tenths = Numbers::Round(seconds * 10) / 10;
  if (seconds < 60) return QueltNumbers::Say(tenths, "0.#") + " s";
  return ClockText::Minutes(Numbers::RoundToInt(seconds));
}

void QueltMediaCard::Say(const std::string& words, std::string_view icon, bool lit) {
  const auto& colors = QueltThemes::Current()->palette;
  view_->status->SetText(words);
  view_->status->SetColor(lit ? colors.accent : colors.textSecondary);
  Icons::Set(view_->statusMark.Get(), icon);
  view_->statusMark->SetColor(lit ? colors.accent : colors.textMuted);
}

void QueltMediaCard::State(bool force) {
  nextState_ = Clock::RealTime() + StateEvery;
  if (!item_ || !CacheSystem::Instance) return;
  const std::string link = item_->File();
  const float progress = CacheSystem::Instance->progressOf(link);
  const bool here = QueltOnDevice::Has(link), shelved = CatalogueActions::OnShelf(link), loading = progress >= 0;
  const int percent = Numbers::RoundToInt(Clamp01(progress) * 100);
  // One number sums up what is drawn: on the device and on the shelf gives 3, a download at 42
  // percent of a thing that is neither gives 1042.
  const int now = here + 2 * shelved + (loading ? 1000 + percent : 0);
  if (now == std::exchange(shown_, now) && !force) return;
  const bool model = item_->family == Library::QueltObjectLibrary::Family::Models;
  Active(view_->add.Get(), !shelved && !loading);
  Active(view_->flag.Get(), shelved);
  Active(view_->track.Get(), loading);
  if (loading) view_->trackFill->box().SetAnchors({0, 0}, {Clamp01(progress), 1});
  // The first case that holds wins, so a sound of known length shows its length whether or not it
  // is on the device; the mark on the mat tells that apart.
  if (loading)
    Say(QueltLoc::Get("assets.status.downloading", {std::to_string(percent)}), "download", true);
  else if (shelved)
    Say(QueltLoc::Get(model ? "assets.status.onShelf" : "assets.status.inAssets"), "home_repair_service", false);
  else if (item_->duration > 0)
    Say(Length(item_->duration), "play_arrow", false);
  else if (here)
    Say(QueltLoc::Get("assets.status.onDevice"), "download_done", false);
  else
    Say(QueltLoc::Get("assets.status.notHere"), "cloud", false);
  QueltOnDevice::Mark(&view_->mat->box(), here && !loading);
  // A model that nobody photographed is photographed here.
  if (!model || !here || view_->picture->node().active() || !Generic(item_->record.Image.value_or(""))) return;
  // The image is off while its node is on: nothing is drawn yet, but the active node keeps later
  // calls from asking for the preview again. OnFrame waits for the image to be enabled with a
  // sprite.
  view_->picture->SetEnabled(false);
  Active(view_->picture.Get(), true);
  (*FilePreview::show)(link, *view_->picture, Kind::Model);
}

void QueltMediaCard::OnFrame() {
  // Once Pictured has taken the sign away the art is no longer active, so this does not repeat
  // each frame.
  if (view_->picture->enabled() && view_->picture->sprite() && view_->art->node().active()) Pictured();
  if (Clock::RealTime() >= nextState_) State(false);
}

// ---- what one does with it

void QueltMediaCard::Menu(Vector2 at) { QueltContextMenu::Open(at, CatalogueActions::Menu(item_, Poster())); }

void QueltMediaCard::OnPointerClick(PointerEvent& event) {
  // A drag that ends on the card is not a click, and a card without an item has nothing to open.
  if (event.dragging || !item_) return;
  if (event.button == PointerEvent::Right) return Menu(event.position);
  if (event.button == PointerEvent::Left) CatalogueActions::Press(item_, Poster());
}

}  // namespace Quelt::UI

/*
 * Builds the catalogue pages of ready-made environments and effects, and runs the cards on them.
 * Environments come from the backend, so their page shows a notice until Fill can add cards;
 * effects come from ReadyEffects and get their cards at once. Each card keeps one state in state_,
 * which Check measures and Fetch changes, and SetLocal is the one place that stores and shows it.
 * A press or a menu entry leads through Fetch where content is missing, then to the preview or to
 * Place, which spawns the content and closes the catalogue.
 */
#include "app/making/catalogue/PrefabSpawningObject.h"

#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/Davinci.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/making/catalogue/CategoryGallery.h"
#include "app/making/catalogue/EffectFilms.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/QueltModelBrowser.h"
#include "engine/interface/controls/ScrollView.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;

// ---- the page

namespace {

CreatorUI::List Cards(Node& page, std::string_view titleKey, std::string_view leadKey) {
  CategoryGallery::Head(page, titleKey, leadKey);
  CreatorUI::List list = CreatorUI::Scroll(page, "List");
  Factory::Size(list.view, -1, 0, 1, 1);
  return list;
}

}  // namespace

void PrefabSpawningObject::BuildPage(Node& page) {
  CreatorUI::List list = Cards(page, "models.head.readyMade", "models.lead.readyMade");
  Label& notice = CreatorUI::Label(list.content, "library.environments.loading", TextRole::Body, ColorRole::TextMuted);
  Box& grid =
      CreatorUI::Grid(list.content, "Environments", {QueltCardFactory::CellWidth, QueltCardFactory::CellHeight}, 16);
  Fill(grid.node(), notice).Forget();
}

// Takes Refs because the page can be destroyed during the fetch; they are tested right after it.
Task<> PrefabSpawningObject::Fill(Ref<Node> grid, Ref<Label> notice) {
  const PrefabPhotonSpawnManager::Templates* all = co_await PrefabPhotonSpawnManager::FetchTemplates();
  if (!grid || !notice) co_return;
  // The notice stays for a failed reading and for an empty list, and goes as soon as there are
  // cards to show.
  notice->node().SetActive(!all || all->empty());
  if (!all) {
    LocalizedText::Say(notice.Get(), "library.environments.failed");
    QueltButton& again =
        CreatorUI::Button(*notice->node().parent(), "common.retry", ButtonVariant::Secondary, "refresh", {});
    // The button removes itself before the new attempt, so repeated failures don't pile up
    // buttons.
    again.clicked.Listen(&again, [&again, grid, notice] {
      Destroy(again.node());
      LocalizedText::Say(notice.Get(), "library.environments.loading");
      Fill(grid, notice).Forget();
    });
    co_return;
  }
  LocalizedText::Say(notice.Get(), "library.environments.none");
  constexpr size_t Few = 6;
  constexpr float Wide = 390;  // three in a row
  // With six entries or fewer the cells grow to 390 wide, and their height gains the added width
  // times growth: 100 more in width at a growth of 0.5 makes 50 more in height. Without growth the
  // cells keep their size.
  if (const float growth = QueltCardFactory::Growth(); growth > 0 && all->size() <= Few) {
    constexpr float Wider = Wide - QueltCardFactory::CellWidth;
    grid->Get<Quelt::Creator::QueltGridFit>()->least = Wide;
    grid->Get<GridLayout>()->SetCell({Wide, QueltCardFactory::CellHeight + Wider * growth});
  }
  for (const SceneEnvironementResult& entry : *all) {
    if (!entry.identifier.empty()) Build(*grid, entry, PrefabPhotonSpawnManager::env).Check();
  }
}

void PrefabSpawningObject::BuildEffects(Node& page) {
  CreatorUI::List list = Cards(page, "models.head.effects", "models.lead.effects");
  Box& grid = CreatorUI::Grid(list.content, "Effects", {QueltCardFactory::CellWidth, QueltCardFactory::CellHeight}, 16);
  for (const ReadyEffects::Effect& effect : ReadyEffects::All()) {
    // Effects borrow the environments' record: name holds a translation key, which Name()
    // resolves, and identifier the name under which ReadyEffects finds the effect again.
    SceneEnvironementResult entry;
    entry.name = effect.key;
    entry.identifier = effect.name;
    PrefabSpawningObject& card = Build(grid.node(), entry, PrefabPhotonSpawnManager::effect);
    // Has to follow Build, which gives every card the landscape icon.
    QueltIconSprites::Set(card.view_->art.Get(), std::string(effect.icon) + "_lg");
    card.Check();
    card.ShowFilm().Forget();
  }
}

Task<> PrefabSpawningObject::ShowFilm() {
  QueltFlipbookImage::Frames film = co_await EffectFilms::Of(ReadyEffects::Named(entry_.identifier));
  // The card may have ended during the wait. Without a film it keeps its icon.
  if (Ended() || !view_ || film.empty()) co_return;
  view_->picture->node().SetActive(true);
  Quelt::Creator::ShelfCard::ShowSign(*view_, false);
  view_->picture->node().Need<QueltFlipbookImage>().Play(std::move(film), EffectFilms::Rate);
}

// ---- a card

PrefabSpawningObject& PrefabSpawningObject::Build(Node& parent, const SceneEnvironementResult& entry, objectType type) {
  QueltCardView& view = Quelt::Creator::ShelfCard::Build(parent, "", "assets.menu.more");
  for (const Component* part : {static_cast<Component*>(view.add.Get()), static_cast<Component*>(view.folderArt.Get()),
                                static_cast<Component*>(view.track.Get()), static_cast<Component*>(view.flag.Get())}) {
    if (part) part->node().SetActive(false);
  }
  view.badge->node().parent()->SetActive(false);
  QueltIconSprites::Set(view.art.Get(), "landscape_lg");
  QueltTooltipTarget::Explain(&view,
                              type == PrefabPhotonSpawnManager::env ? "library.environments.tip" : "effects.tip");
  // The fields are filled in here because Name() reads entry_ a few lines below.
  auto& card = view.node().Add<PrefabSpawningObject>([&](PrefabSpawningObject& made) {
    made.entry_ = entry;
    made.sort_ = type;
    made.view_ = view;
  });
  view.title->SetTags(false).SetText(card.Name());
  QueltLoc::Changed().Listen(&card, [&card] {
    card.view_->title->SetText(card.Name());
    // A running download is left out: SetLocal would be called with its default share and show 0
    // percent. The next progress report brings the new language.
    if (card.state_ != Fetching) card.SetLocal(card.state_);
  });
  QueltCardFeel::On(view, view.plate.Get(), nullptr).menu = {&card, &PrefabSpawningObject::Menu};
  view.more->clicked.Listen(&card, [&card] {
    const auto corners = QueltScreen::ScreenCorners(card.view_->more->node().Need<Box>());
    card.Menu({corners[0].x, corners[0].y});
  });
  view.node()
      .Add<Button>([&](Button& button) {
        button.target = Ref<Graphic>(view.plate.Get());
        button.tinted = false;
      })
      .clicked.Listen(&card, &PrefabSpawningObject::OnClickObject);
  view.picture->node().SetActive(false);  // until there is one
  // Effects from BuildEffects carry no image and end here.
  if (entry.image.empty()) return card;
  Davinci::get()
      ->load(entry.image)
      .into(*view.picture)
      .asThumbnail(MemoryOptimizer::CardThumbnailSize)
      .setFadeTime(0)
      .withLoadedAction({&card,
                         [&view] {
                           // Picture and icon change places only when the image has arrived, so a
                           // slow load leaves the icon in view.
                           view.picture->node().SetActive(true);
                           Quelt::Creator::ShelfCard::ShowSign(view, false);
                         }})
      .start();
  return card;
}

// Stores the state and redraws the status line from it. The share through counts for Fetching
// alone: 0.42 is shown as 42.
void PrefabSpawningObject::SetLocal(Local state, float through) {
  state_ = state;
  const std::string percent = std::to_string(Numbers::RoundToInt(through * 100));
  const auto& colors = QueltThemes::Current()->palette;
  view_->status->SetText(state == Unknown ? ""
                         : state == Fetching
                             ? QueltLoc::Get("assets.status.downloading", {percent})
                             : QueltLoc::Get(state == Here ? "assets.status.onDevice" : "assets.status.notHere"));
  QueltIconSprites::Set(view_->statusMark.Get(), state == Here       ? "download_done"
                                                 : state == Fetching ? "download"
                                                                     : "cloud");
  view_->statusMark->node().SetActive(state != Unknown);
  view_->statusMark->SetColor(state == Fetching ? colors.accent : colors.textMuted);
}

// ---- its content

void PrefabSpawningObject::Check() {
  CacheSystem* files = CacheSystem::Instance.Get();
  // Without a CacheSystem there is nothing to measure with, so the content counts as present, as
  // it does in Fetch.
  if (!files) return SetLocal(Here);
  if (state_ == Fetching) return;
  files->MeasureAddressables({PrefabPhotonSpawnManager::Key(entry_.identifier, sort_)},
                             {this, [this](int64_t missing, const std::string&) {
                                // Tested again, since a download may have started while the
                                // measuring ran; its progress must not be overwritten.
                                if (state_ != Fetching) SetLocal(missing > 0 ? Missing : Here);
                              }});
}

Task<bool> PrefabSpawningObject::Fetch() {
  CacheSystem* files = CacheSystem::Instance.Get();
  if (!files) co_return true;
  // Turns the two callbacks of the download into one awaitable result. Both share the source, so
  // it lives on even when this card does not.
  auto came = std::make_shared<TaskSource<bool>>();
  files->DownloadAddressableWithoutQueue(
      PrefabPhotonSpawnManager::Key(entry_.identifier, sort_), true, Action<>([came] { came->Complete(true); }),
      CacheSystem::Failed([came](const std::string& why) {
        // A refusal by the person arrives as a failure too and is told apart by its translated
        // text; it gets no error toast.
        if (why != QueltLoc::Get("download.declined")) QueltToasts::ShowKey("models.downloadFailed", ToastKind::Error);
        came->Complete(false);
      }),
      {this, [this](float percent) { SetLocal(Fetching, percent / 100); }}, entry_.name);
  const bool here = co_await came->task();
  // Ends the Fetching state in either case, otherwise presses and the menu would stay blocked.
  if (!Ended()) SetLocal(here ? Here : Missing);
  co_return here;
}

// ---- what one does with it

std::string PrefabSpawningObject::Name() const {
  return QueltLoc::Exists(entry_.name) ? QueltLoc::Get(entry_.name) : QueltDefaultNames::Show(entry_.name);
}

Task<> PrefabSpawningObject::Press() {
  // Content that is here opens at once, Unknown or Missing content is fetched first, and a press
  // during a download does nothing.
  const bool ready = state_ == Here || (state_ != Fetching && co_await Fetch());
  if (ready && !Ended() && ActiveAndEnabled()) Look();  // the catalogue may have been closed meanwhile
}

void PrefabSpawningObject::Look() {
  const ReadyEffects::Effect* effect =
      sort_ == PrefabPhotonSpawnManager::effect ? ReadyEffects::Named(entry_.identifier) : nullptr;
  QueltPreviewRequest request{.link = effect ? "" : entry_.image,
                              .title = Name(),
                              .kind = QueltPreviewRequest::Kind::Image,
                              .poster = effect ? EffectFilms::Still(*effect) : view_->picture->sprite(),
                              .act = {this, [this] { Place().Forget(); }},
                              .actKey = "menu.place",
                              .actGlyph = "\uE145"};
  if (!request.link.empty() || request.poster) return (*FilePreview::open)(request);
  Place().Forget();  // there is nothing to see of it
}

void PrefabSpawningObject::Menu(Vector2 point) {
  using Item = QueltContextMenu::Item;
  if (state_ == Fetching) return;
  std::vector<Item> menu;
  if (state_ == Missing)
    menu.push_back(Item::Keyed("menu.download", "download", {this, [this] { Fetch().Forget(); }}));
  else
    menu.push_back(Item::Keyed("menu.preview", "visibility", {this, &PrefabSpawningObject::Look}));
  menu.push_back(Item::Keyed("menu.place", "add_location", {this, [this] { Place().Forget(); }}));
  QueltContextMenu::Open(point, menu);
}

Task<> PrefabSpawningObject::Place() {
  // Fetch is awaited in every state but Fetching, even Here, so placing doesn't rely on an earlier
  // measurement.
  if (state_ == Fetching || !co_await Fetch()) co_return;
  // Copied before the second wait, during which the card may be destroyed.
  const SceneEnvironementResult entry = entry_;
  const std::string title = Name();
  // An environment keeps its listed name in the scene, an effect gets the translated one. The
  // catalogue closes only when something was placed.
  if (co_await PrefabPhotonSpawnManager::SpawnObject(entry.identifier, sort_,
                                                     sort_ == PrefabPhotonSpawnManager::env ? entry.name : title))
    QueltModelBrowser::Close();
}

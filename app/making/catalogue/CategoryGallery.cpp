/*
 * Shows the categories of models as cards on a shelf, and leads from a card to the library page
 * with that category picked. Load asks the library for its catalogue, Read gathers the ids to show
 * in shown_ and tells the shelf their number, and the shelf gets its cells from BuildCard and
 * Fill. A cell knows only its place in shown_, so whoever changes that list has to call Show
 * again.
 */
#include "app/making/catalogue/CategoryGallery.h"

#include "app/files/pictures/Davinci.h"
#include "app/files/pictures/MemoryOptimizer.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/InLine.h"
#include "app/making/catalogue/QueltCatalogueTabs.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "app/making/catalogue/QueltMediaCard.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;
using Quelt::Creator::CreatorShelf, Quelt::Creator::CreatorUI;

void CategoryGallery::Head(Node& page, std::string_view titleKey, std::string_view leadKey) {
  const float side = DeviceManager::IsMobile() ? 20 : 40;
  Factory::Column(page, 14, {side, side, 20, 24});
  Box& head = CreatorUI::Row(page, "Head", 12, 64);  // as high as on the pages that one can search
  Box& titles = CreatorUI::Column(head, "Titles", 2);
  Factory::Text(titles, "Title", TextRole::Subheading, titleKey, "", Align::MiddleLeft);
  Factory::Text(titles, "Lead", TextRole::BodySmall, leadKey, "", Align::MiddleLeft);
}

void CategoryGallery::Build(Node& page) {
  auto& made = page.Add<CategoryGallery>();
  Head(page, "models.head.categories", "models.lead.public");
  made.shelf_ = CreatorShelf::Build(
      page, "Categories",
      {.size = {QueltCardFactory::CellWidth, QueltCardFactory::CellHeight}, .columns = 0, .between = 16, .margin = 0},
      [&made](Node& shelf) -> Node& { return made.BuildCard(shelf); },
      [&made](Node& cell, size_t item) { made.Fill(cell, item); });
  Factory::Size(*made.shelf_, -1, 0, 1, 1);
  made.shelf_->node().Add<BarInMargin>();
  made.notice_ = Quelt::Creator::NothingHere::Build(made.shelf_->node(), {&made, [&made] { made.Load(true); }});
  // OnEnable may already have run inside Add, when there was no notice yet, and then did nothing.
  // So it is called here, once shelf and notice are both there.
  made.OnEnable();
}

void CategoryGallery::OnEnable() {
  if (notice_) Load(false);
}

void CategoryGallery::Load(bool again) {
  auto& models = Library::Of(Library::Family::Models);
  // Says that it loads only if there is no catalogue yet; while one is read again, the cards stay
  // in sight.
  if (!models.All()) notice_->Say("", {}, {"models.library.loading"});
  models.Load({this, &CategoryGallery::Read}, again);
}

void CategoryGallery::Read(const std::string&) {
  // What counts is whether a catalogue is there, not the problem handed over: if an older one is
  // still kept, it is shown without a word.
  const bool isThere = Library::Of(Library::Family::Models).All().has_value();
  notice_->Hide();
  if (!isThere) {
    notice_->Say("cloud_off", {"models.library.failed"});
    notice_->Offer("common.retry", "refresh");
  }
  shown_.clear();
  for (const Library::Category* one : Library::Of(Library::Family::Models).Categories()) {
    // Ids are kept, not pointers, as a later reading may replace the categories; Fill looks them
    // up anew. A category whose own is 0 gets no card.
    if (one->own > 0) shown_.push_back(one->id);
  }
  shelf_->Show(shown_.size());
}

Node& CategoryGallery::BuildCard(Node& shelf) {
  QueltCardView& view = Quelt::Creator::ShelfCard::Build(shelf, "", "");
  for (const Component* part :
       std::initializer_list<const Component*>{view.add.Get(), view.more.Get(), view.folderArt.Get(), view.track.Get(),
                                               view.flag.Get(), view.statusMark.Get()})
    part->node().SetActive(false);
  view.badge->node().parent()->SetActive(false);
  QueltMediaCard::SeeWhole(view);
  QueltMediaCard::StandOnFloor(view);
  QueltCardFeel::On(view, view.plate.Get(), nullptr);
  view.node().Add<Button>([](Button& made) { made.tinted = false; });
  return view.node();
}

void CategoryGallery::Fill(Node& cell, size_t item) {
  const Library::Category* known = Library::Of(Library::Family::Models).Find(shown_[item]);
  if (!known) return;  // the catalogue was forgotten or read again meanwhile
  const Library::Category& category = *known;
  auto& view = *cell.Get<QueltCardView>();
  view.title->SetTags(false).SetText(category.name);
  view.status->SetText(QueltLoc::Plural("models.category.count", category.own, {category.own}));
  // The cell may have shown another category before. Its picture goes at once, and the art stands
  // in until the new one has loaded, or for good if the category has no image.
  view.picture->SetSprite(nullptr).SetColor({1, 1, 1, 0});
  Davinci::release(*view.picture);
  view.art->node().SetActive(true);
  if (!category.image.empty()) {
    Davinci::get()
        ->load(category.image)
        .into(*view.picture)
        .asThumbnail(MemoryOptimizer::CardThumbnailSize)
        .standing()
        .setFadeTime(0)
        .withLoadedAction({&view,
                           [&view] {
                             view.picture->SetColor({1, 1, 1, 1});
                             view.art->node().SetActive(false);
                           }})
        .start();
  }
  auto& button = *cell.Get<Button>();
  // Without this, a cell filled twice would open its former category too. The id is copied, since
  // the category may be gone by the time of the click.
  button.clicked.Clear();
  button.clicked.Listen(Action<>(this, [id = category.id] {
    QueltCatalogueTabs::live->Choose(QueltCatalogueTabs::LibraryName);
    if (QueltLibraryPage* page = QueltLibraryPage::Models.Get()) page->Picked(id);
  }));
}

}  // namespace Quelt::UI

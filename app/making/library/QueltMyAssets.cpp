/*
 * Runs the page of a person's own files. What it shows follows from three things: the place, the
 * searched words and the chosen kind. Go, Filter and Search change these and end in Restart, which
 * begins a new listing. Restart and news from outside only mark the page as dirty, and OnLateFrame
 * then rebuilds the entries once in Present, however many marks came in that frame. The shelf's
 * cells are filled from the entries by index; presses and menus go on to AssetActions and
 * AssetUploads.
 */
#include "app/making/library/QueltMyAssets.h"

#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "app/making/library/AssetActions.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Kind = QueltObjectKinds::Kind;
using Mode = QueltAssetCard::Mode;
using Item = QueltContextMenu::Item;

// ---- where it is

void QueltMyAssets::Open() { QueltModelBrowser::Open(TabName); }

void QueltMyAssets::OnEnable() {
  MediaLibrary::Changed->Listen(this, &QueltMyAssets::Stale);
  // Goes to the listing and not to the page, so that one changed file can be taken in without
  // asking for the whole list again.
  MediaLibrary::FileChanged->Listen(listing_.Get(), &AssetListing::Take);
  AssetUploads::Changed->Listen(this, &QueltMyAssets::Stale);
  AssetActions::Opened->Listen(
      Action<const std::string&>(this, [this](const std::string& path) { Go(AssetPlace::At(path)); }));
  AssetActions::FolderMoved->Listen(this, &QueltMyAssets::FolderMoved);
  QueltLoc::Changed().Listen(this, &QueltMyAssets::Relabel);
  MediaLibrary::Refresh();
  Relabel();  // the language may have changed meanwhile
}

void QueltMyAssets::OnDisable() {
  // A drag can't go on once the page is hidden.
  carry_->Drop();
  QueltLoc::Changed().Stop(this);
  // A folder opened from elsewhere shouldn't move the page while it is hidden.
  AssetActions::Opened->Stop(this);
}

void QueltMyAssets::Go(AssetPlace place) {
  place_ = std::move(place);
  // Empty and not Clear: Clear would report the empty text, and with it Search could restart the
  // listing a second time.
  search_->Empty();
  words_.clear();
  only_.reset();
  Restart();
}

void QueltMyAssets::Filter(std::optional<Kind> only) {
  only_ = only;
  Restart();
}

void QueltMyAssets::Search(const std::string& typed) {
  const std::string words = Text::Trim(typed);
  // Compares trimmed words, so a space typed after "chair" doesn't load everything again.
  if (words == words_) return;
  // A search among pictures stays among them.
  if (place_.kind == AssetPlace::OfType) {
    // In the place of pictures, the first words set the kind to pictures. Going from "cat" to
    // "cats" leaves it alone, so a kind chosen during the search survives. Emptying the field
    // removes it, as the place itself limits the kind again.
    if (words.empty())
      only_.reset();
    else if (words_.empty())
      only_ = place_.type;
  }
  words_ = words;
  Restart();
}

// Search results belong to no single folder, so while searching this is the root, an empty path.
std::string QueltMyAssets::Parent() const { return words_.empty() ? place_.path : ""; }

void QueltMyAssets::Restart() {
  MediaLibrary::Refresh();
  // A scroll still under way would carry the new list away from its start.
  scroll_->Stop();
  scroll_->SetPosition({0, 1});
  listing_->Begin(AssetListing::Describe(place_, words_, only_));
  ShowPath();
  ShowFilters();
  // The cards follow in the next late frame, not here, so several restarts in one frame cost a
  // single rebuild.
  dirty_ = true;
}

void QueltMyAssets::Relabel() {
  ShowPath();
  dirty_ = true;
}

// Outside the moved folder only the cards may have changed. Inside it the page follows to the new
// path, or to the parent of the moved folder when `to` is empty, since then there is no new path
// to follow.
void QueltMyAssets::FolderMoved(const std::string& from, const std::string& to) {
  if (place_.kind != AssetPlace::InFolder || !MediaLibrary::Within(place_.path, from)) return Stale();
  Go(AssetPlace::At(to.empty() ? MediaLibrary::Parent(from) : MediaLibrary::Moved(place_.path, from, to)));
}

// ---- the cards

void QueltMyAssets::OnLateFrame() {
  // The flag is cleared before the work, so a mark made during Present counts for the next frame.
  if (std::exchange(dirty_, false)) Present();
  // What follows runs at most four times a second: upload progress and card states change often,
  // but needn't be redrawn in each frame.
  if (Clock::RealTime() < nextState_) return;
  nextState_ = Clock::RealTime() + StateEvery;
  looks_.LookAtShelf();
  for (size_t entry = 0; entry < entries_.size(); ++entry) {
    // Entries without a cell are skipped; they get their present state from FillCard when they are
    // given one.
    if (Node* cell = shelf_->CellOf(entry)) AssetCards::Refresh(cell->Need<QueltAssetCard>(), looks_);
  }
  ShowFooter();
}

// The order here is the order on the shelf: kinds, folders, uploads, files, then waiting cards. An
// entry's index is also its cell's, so nothing may be inserted after Show.
void QueltMyAssets::Present() {
  entries_.clear();
  // With words or a chosen kind only files are listed; folders and uploads stay away.
  const bool plain = words_.empty() && !only_;
  if (plain && place_.kind == AssetPlace::AtRoot) {
    for (Kind kind : MediaLibrary::Kinds) entries_.push_back({.mode = Mode::TypeFolder, .kind = kind});
  }
  if (plain && place_.kind != AssetPlace::OfType) {
    for (std::string& path : MediaLibrary::Children(place_.path))
      entries_.push_back({.mode = Mode::Folder, .path = std::move(path)});
  }
  for (const auto& upload : AssetUploads::All()) {
    // A kind's place takes only uploads of that kind that are going to no folder; elsewhere the
    // folder alone decides.
    const bool here = place_.kind == AssetPlace::OfType ? upload->folder.empty() && upload->kind == place_.type
                                                        : MediaLibrary::Same(upload->folder, place_.path);
    // A finished upload is left out, as it would stand beside the file it has become.
    if (plain && here && upload->state != AssetUpload::Finished)
      entries_.push_back({.mode = Mode::Upload, .kind = upload->kind, .upload = upload});
  }
  std::vector<Own<AssetFile>> files = listing_->items();
  QueltOnDevice::LocalFirst(files, [](const auto& file) { return file->item.fichier; });
  for (auto& file : files) entries_.push_back({.kind = file->item.Kind(), .file = std::move(file)});
  // The check still works after the loop above, which moved the elements but left the vector's
  // length. Three folders and no files yet give 3 + 8 = 11 entries; once some files are there,
  // loading more adds no waiting cards.
  if (listing_->loading() && files.empty()) entries_.resize(entries_.size() + Placeholders);

  // A kind chosen at the root counts as searching too, but one chosen within a folder doesn't.
  looks_.searching = !words_.empty() || (only_ && place_.kind == AssetPlace::AtRoot);
  looks_.oneKind = place_.kind == AssetPlace::OfType && words_.empty();
  looks_.LookAtShelf();
  // Entries and looks have to be complete by now, because FillCard reads both.
  shelf_->Show(entries_.size());
  lazy_->hasMore = listing_->more();
  count_->SetText(Counted());
  ShowFilters();
  ShowEmpty();
}

void QueltMyAssets::FillCard(Node& cell, size_t entry) {
  auto& card = cell.Need<QueltAssetCard>();
  AssetCards::Dress(card, entries_[entry], looks_);
  Paint(card);
}

// Builds the entry from what the card itself holds, so no index is needed. For the card of an
// upload the cast gives null, and the entry has no file.
void QueltMyAssets::Paint(QueltAssetCard& card) {
  const AssetEntry entry{card.mode,
                         static_cast<Kind>(card.kind),
                         card.path,
                         Own<AssetFile>(dynamic_cast<AssetFile*>(card.item.Get())),
                         {}};
  AssetCards::Paint(card, carry_->Carries(entry), carry_->Allowed());
}

// A card that still waits for its file matches none of these cases, so pressing it does nothing.
void QueltMyAssets::Pressed(QueltAssetCard& card) {
  if (const LibraryItem* file = AssetCards::FileOf(card)) {
    return AssetActions::Look(*file, card.hasPicture ? Own<Sprite>(card.picture->sprite()) : Own<Sprite>());
  }
  if (AssetUpload* upload = AssetCards::UploadOf(card)) return AssetUploads::Retry(*upload);
  if (card.mode == Mode::Folder) return Go(AssetPlace::At(std::string(card.path)));
  if (card.mode == Mode::TypeFolder) Go(AssetPlace::TypeOf(static_cast<Kind>(card.kind)));
}

// ---- menus

void QueltMyAssets::Menu(QueltAssetCard& card, Vector2 point) {
  const Item uploadHere = Item::Keyed("assets.menu.uploadHere", "cloud_upload", {this, &QueltMyAssets::UploadFiles});
  if (const LibraryItem* file = AssetCards::FileOf(card)) {
    QueltContextMenu::Open(
        point, AssetActions::ForFile(*file, card.hasPicture ? Own<Sprite>(card.picture->sprite()) : Own<Sprite>()));
  } else if (AssetUpload* upload = AssetCards::UploadOf(card)) {
    // The actions share ownership of the upload, so it outlives its card if the page is rebuilt
    // while the menu is open.
    const Own<AssetUpload> kept(upload);
    const bool failed = upload->state == AssetUpload::Failed;
    std::vector<Item> menu;
    if (failed)
      menu.push_back(Item::Keyed("common.retry", "refresh", Action<>([kept] { AssetUploads::Retry(*kept); })));
    // Both wordings lead to the same Dismiss; only the label depends on whether the upload has
    // failed.
    menu.push_back(Item::Keyed(failed ? "assets.menu.dismiss" : "assets.menu.cancel", "close",
                               Action<>([kept] { AssetUploads::Dismiss(*kept); })));
    QueltContextMenu::Open(point, menu);
  } else if (card.mode == Mode::Folder) {
    QueltContextMenu::Open(point, AssetActions::ForFolder(card.path));
  } else if (card.mode == Mode::TypeFolder) {
    const auto place = AssetPlace::TypeOf(static_cast<Kind>(card.kind));
    QueltContextMenu::Open(
        point, {Item::Keyed("assets.menu.open", "folder_open", {this, [this, place] { Go(place); }}), uploadHere});
  }
}

void QueltMyAssets::MenuOnSpace(Vector2 point) {
  std::vector<Item> menu;
  // A kind's place is no real folder, so nothing can be created inside it.
  if (place_.kind != AssetPlace::OfType) {
    menu.push_back(Item::Keyed("assets.newFolder", "create_new_folder",
                               {this, [this] { AssetActions::NewFolder(Parent(), words_.empty()); }}));
  }
  menu.push_back(Item::Keyed("assets.menu.uploadHere", "cloud_upload", {this, &QueltMyAssets::UploadFiles}));
  QueltContextMenu::Open(point, menu);
}

void QueltMyAssets::UploadFiles() {
  // The folder is copied when the picker opens: files chosen later go there even if the page has
  // moved on meanwhile.
  QueltFilePicker::ChooseFiles(Action<const QueltFilePicker::Paths&>(
                                   [folder = place_.path](const auto& paths) { AssetUploads::Add(paths, folder); }),
                               {}, {}, MediaLibrary::Extensions());
}

// ---- what stands around the cards

std::string QueltMyAssets::Counted() const {
  // Without an active listing this is the size of the whole library, once the index is ready.
  // Otherwise it is the listing's total, but only after loading has ended well. Zero gives no
  // words, so an unfinished count isn't shown as "0".
  int count = 0;
  if (!listing_->wanted().active)
    count = MediaLibrary::IndexReady() ? static_cast<int>(MediaLibrary::Index().size()) : 0;
  else if (!listing_->loading() && !listing_->failed())
    count = listing_->total();
  return count < 1 ? "" : AssetCards::CountWords(count, 0);
}

void QueltMyAssets::ShowFilters() {
  // The chips go away where they can't narrow anything: in a kind's place and in an empty folder.
  // As soon as words or a kind are set they stay, so that the choice can be undone. Depends on the
  // entries, which is why Present calls this again.
  const bool hidden = words_.empty() && !only_ &&
                      (place_.kind == AssetPlace::OfType ||
                       (place_.kind == AssetPlace::InFolder && MediaLibrary::IndexReady() && entries_.empty()));
  filters_->SetActive(!hidden);
  // The chip for all kinds has no value, and two empty optionals are equal, so it is marked when
  // nothing is chosen.
  for (auto& [kind, chip] : chips_) chip->SetSelected(kind == only_);
}

void QueltMyAssets::ShowEmpty() {
  // Waits until nothing more can come, so the message doesn't flash up between two loads.
  const bool shown =
      entries_.empty() && !listing_->loading() && !listing_->more() && (listing_->wanted().active || !only_);
  nothing_->Hide();
  if (!shown) return;
  const AssetKind& kind = AssetKind::Of(place_.type);
  // The cases must keep the order of those in LeaveNothing, or the button would do something other
  // than it says.
  if (listing_->failed()) {
    nothing_->Say("cloud_off", {"assets.failed"}, {"assets.failedHint"});
    nothing_->Offer("common.retry", "refresh");
  } else if (!words_.empty() || only_) {
    if (words_.empty())
      nothing_->Say("search_off", {"assets.none"});
    else
      nothing_->Say("search_off", {"assets.noneFor", {words_}}, {"assets.noneHint"});
    nothing_->Offer(only_ ? "assets.allKinds" : "models.showAll");
  } else {
    if (place_.kind == AssetPlace::OfType)
      nothing_->Say(kind.icon, {"assets.typeEmpty"}, {"assets.typeEmptyHint", {kind.FolderName()}});
    else
      nothing_->Say("folder_open", {"assets.folderEmptyTitle"}, {"assets.folderEmptyHint"});
    nothing_->Offer("assets.upload", "cloud_upload");
  }
}

// Its button was pressed.
void QueltMyAssets::LeaveNothing() {
  // Undoes one thing at a time: with both words and a kind, the first press removes the kind and
  // keeps the words, and a second one clears the words.
  if (listing_->failed()) {
    // Forced, as the plain Refresh in Restart doesn't insist on reading again.
    MediaLibrary::Refresh(true);
    Restart();
  } else if (only_) {
    Filter({});
  } else if (!words_.empty()) {
    // Clear reports the emptied field, and that report is what brings the new listing.
    search_->Clear();
  } else {
    UploadFiles();
  }
}

void QueltMyAssets::ShowFooter() {
  const auto& all = AssetUploads::All();
  const bool shown = !all.empty() && AssetUploads::Sending() && !carry_->Carrying();
  footer_->SetActive(shown);
  if (!shown) return;
  size_t done = 0;
  float progress = 0;
  for (const auto& upload : all) {
    // Failed uploads count as done, or the bar couldn't reach its end.
    if (upload->state == AssetUpload::Finished || upload->state == AssetUpload::Failed) ++done;
    if (upload->state == AssetUpload::Running) progress = std::clamp(upload->progress, 0.0f, 1.0f);
  }
  // With four uploads, two of them done and one at 0.4, the share is (2 + 0.4) / 4 = 0.6, shown as
  // 3 of 4 and 60 percent. The minimum below keeps the number at 4 when all four are done.
  const float share = (static_cast<float>(done) + progress) / static_cast<float>(all.size());
  const std::string words = QueltLoc::Get("assets.uploadingCount", {std::min(done + 1, all.size()), all.size(),
                                                                    std::to_string(Numbers::RoundToInt(share * 100))});
  // Called several times a second, so the label is only touched when its words differ.
  if (footerWords_->text() != words) footerWords_->SetText(words);
  footerBar_->Set(share);
}

}  // namespace Quelt::UI

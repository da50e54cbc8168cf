/*
 * Works out which files a place shows and reads them from the library page by page. Describe turns
 * a place, search words and a kind into a Wanted; Begin starts a list from it, and More has Fetch
 * read one page at a time, type after type. Take fits single changes into the list meanwhile, and
 * Changed tells of both.
 */
#include "app/making/library/AssetPlace.h"

#include "base/Text.h"
#include "engine/scene/AskWhileWanted.h"

namespace Quelt::UI {

AssetListing::Wanted AssetListing::Describe(const AssetPlace& place, const std::string& words,
                                            std::optional<QueltObjectKinds::Kind> only) {
  Wanted wanted{true, {}, {}, words};
  if (only) wanted.types = MediaLibrary::TypesFor(*only);
  // A search looks everywhere, so it leaves the folder unset and keeps only the kind asked for.
  // Without words, the top lists files only if a kind is given, and then from all folders.
  if (!words.empty()) return wanted;
  if (place.kind == AssetPlace::AtRoot) wanted.active = only.has_value();
  if (place.kind == AssetPlace::OfType) {
    wanted.types = MediaLibrary::TypesFor(place.type);
    wanted.folder = "";
  }
  if (place.kind == AssetPlace::InFolder) wanted.folder = place.path;
  return wanted;
}

void AssetListing::Begin(Wanted wanted) {
  // An answer still on its way sees that serial_ has changed and is dropped, which is why loading_
  // may be cleared here.
  ++serial_;
  wanted_ = std::move(wanted);
  items_.clear();
  page_ = 1;
  type_ = 0;
  total_ = 0;
  counted_ = loading_ = failed_ = false;
  more_ = wanted_.active;
  More();
}

void AssetListing::More() {
  if (!loading_ && more_ && !failed_) Fetch().Forget();
}

Task<> AssetListing::Fetch() {
  const int serial = serial_;
  loading_ = true;
  Library::LibraryQuery query{.page = page_, .query = wanted_.words};
  if (!wanted_.types.empty()) query.type = wanted_.types[type_];
  if (wanted_.folder) query.folder = wanted_.folder->empty() ? "/" : *wanted_.folder;  // a slash: those in none
  // The first page says at once that it can't be read; a list that ends early would look whole.
  Reading<Library::LibraryPage> page = co_await AskWhileWanted(
      [&] { return MediaLibrary::List(query); }, [&] { return !Ended() && serial == serial_ && !items_.empty(); });
  if (Ended() || serial != serial_) co_return;
  loading_ = false;
  failed_ = !page;
  if (!page) {
    more_ = false;
    co_return Changed();
  }
  // Each type adds its total once, with its first page: 30 of the first and 12 of the second make
  // 42.
  if (!std::exchange(counted_, true))
    total_ += page->pagination ? page->pagination->totalItems : static_cast<int>(page->data.size());
  for (LibraryItem& item : page->data) {
    const bool elsewhere = wanted_.folder && wanted_.folder->empty() && !item.folder.empty();
    if (!elsewhere && Find(item.id) == items_.end()) items_.push_back(Make<AssetFile>(std::move(item)));
  }
  if (page->pagination && page->pagination->hasNext) {
    ++page_;
  } else if (type_ + 1 < wanted_.types.size()) {
    ++type_;
    page_ = 1;
    counted_ = false;
  } else {
    more_ = false;
  }
  Changed();
}

bool AssetListing::Belongs(const LibraryItem& item) const {
  if (!wanted_.active || item.id < 1) return false;
  if (!wanted_.words.empty() &&
      Text::Folded(item.titre + " " + item.description).find(Text::Folded(wanted_.words)) == std::string::npos) {
    return false;
  }
  if (!wanted_.types.empty() && std::ranges::find(wanted_.types, Text::Upper(item.type)) == wanted_.types.end()) {
    return false;
  }
  return !wanted_.folder || MediaLibrary::Same(*wanted_.folder, item.folder);
}

std::vector<Own<AssetFile>>::iterator AssetListing::Find(int id) {
  return std::ranges::find(items_, id, [](const auto& file) { return file->item.id; });
}

// A changed file keeps its position but becomes a new AssetFile, since item is const. A null item
// means that the file is gone.
void AssetListing::Take(int id, const LibraryItem* item) {
  const auto known = Find(id);
  const bool belongs = item && Belongs(*item);
  if (known != items_.end() && belongs) {
    *known = Make<AssetFile>(*item);
  } else if (belongs) {
    items_.insert(items_.begin(), Make<AssetFile>(*item));
    ++total_;
  } else if (known != items_.end()) {
    items_.erase(known);
    total_ = std::max(total_ - 1, 0);
    // With pages of 20 and two of them read, page_ goes from 3 back to 2; Fetch then skips the
    // files already listed.
    page_ = std::max(page_ - 1, 1);  // the others moved up: the first of the next page is on the last one now
  }
  Changed();
}

}  // namespace Quelt::UI

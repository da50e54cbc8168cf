#pragma once
#include "app/making/library/MediaLibrary.h"

namespace Quelt::UI {

using Library::LibraryItem, Library::MediaLibrary;

// Where one is among one's files: at the top, among those of a kind that are in no folder, or in a folder.
struct AssetPlace {
  enum Kind : int32_t { AtRoot, OfType, InFolder } kind = AtRoot;
  QueltObjectKinds::Kind type = QueltObjectKinds::Kind::Other;
  std::string path;

  static AssetPlace Root() { return {}; }
  static AssetPlace TypeOf(QueltObjectKinds::Kind type) { return {OfType, type, {}}; }
  static AssetPlace At(std::string_view path) {
    std::string folder = MediaLibrary::Normalize(path);
    return folder.empty() ? Root() : AssetPlace{InFolder, QueltObjectKinds::Kind::Other, std::move(folder)};
  }
};

// A file as lists and cards share it. One that changes is another.
class AssetFile final : public Object {
 public:
  explicit AssetFile(LibraryItem item) : item(std::move(item)) {}
  const LibraryItem item;
};

// The files that a place shows, asked for page by page.
class AssetListing final : public Object {
 public:
  struct Wanted {
    bool active = false;
    std::vector<std::string> types;     // of the library; none: all
    std::optional<std::string> folder;  // empty: in no folder
    std::string words;
  };
  static Wanted Describe(const AssetPlace& place, const std::string& words, std::optional<QueltObjectKinds::Kind> only);

  Event<> Changed;
  void Begin(Wanted wanted);  // afresh; answers to earlier questions no longer count
  void More();
  const Wanted& wanted() const { return wanted_; }
  const std::vector<Own<AssetFile>>& items() const { return items_; }  // each once, in the order in which they came
  int total() const { return std::max(total_, static_cast<int>(items_.size())); }
  bool loading() const { return loading_; }
  bool more() const { return more_; }
  bool failed() const { return failed_; }

  bool Belongs(const LibraryItem& item) const;
  void Take(int id, const LibraryItem* item);  // a new file, a changed one, or none any more

 private:
  Task<> Fetch();
  std::vector<Own<AssetFile>>::iterator Find(int id);
  Wanted wanted_;
  std::vector<Own<AssetFile>> items_;
  int serial_ = 0, page_ = 1, total_ = 0;
  size_t type_ = 0;  // which of the types is being read
  bool counted_ = false, loading_ = false, more_ = false, failed_ = false;
};

}  // namespace Quelt::UI

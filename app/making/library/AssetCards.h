#pragma once
#include <unordered_set>

#include "app/interface/cards/QueltAssetCard.h"
#include "app/making/library/AssetUploads.h"

namespace Quelt::UI {

// The entry behind one card on the files' page.
struct AssetEntry {
  QueltAssetCard::Mode mode = QueltAssetCard::Mode::Asset;
  QueltObjectKinds::Kind kind = QueltObjectKinds::Kind::Other;
  std::string path;     // of a folder
  Own<AssetFile> file;  // none and no upload either: it waits
  Own<AssetUpload> upload;
  bool operator==(const AssetEntry& other) const;  // the same thing, changed or not
};

// How the page names and draws kinds of files.
struct AssetKind {
  QueltObjectKinds::Kind kind;
  std::string_view icon, art, folderKey, chipKey;
  static const AssetKind& Of(QueltObjectKinds::Kind kind);  // a document's for whatever is no kind of the library
  std::string FolderName() const;
  Color Colour() const;
  std::string_view AddKey() const;
  std::string_view AddedKey() const;
};

// Fills the cards of the files' page, and keeps them true to what happens to their files.
class AssetCards {
 public:
  // What all cards have to know of the page.
  struct Page {
    bool searching = false;                 // cards say where their files are
    bool oneKind = false;                   // they need no mark of it
    std::unordered_set<std::string> shelf;  // links of what is in the toolbox
    void LookAtShelf();
  };
  static QueltAssetCard& Build(Node& parent, QueltAssetPage& page);
  static void Dress(QueltAssetCard& card, const AssetEntry& entry, const Page& page);
  static void Refresh(QueltAssetCard& card, const Page& page);  // what changes by itself
  static void Paint(QueltAssetCard& card, bool carried, bool dropAllowed);

  static const LibraryItem* FileOf(const QueltAssetCard& card);
  static AssetUpload* UploadOf(const QueltAssetCard& card);
  static bool Shelved(const std::string& link);
  static std::string CountWords(int files, int folders);

 private:
  static void DressFolder(QueltAssetCard& card, const AssetEntry& entry);
  static void DressFile(QueltAssetCard& card, const Page& page);
  static void BringPicture(QueltAssetCard& card);
  static void RefreshFile(QueltAssetCard& card, const Page& page);
  static void RefreshUpload(QueltAssetCard& card);
};

}  // namespace Quelt::UI

#pragma once
#include "app/activity/documents/QueltDocs.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The documents that the player may read here, as a page of the kit's window: those that they were given, and the
// knowledge bases of the scene and of their role. It follows what becomes readable and how far they have read.
class KitDocuments final : public Component {
 public:
  static bool Any();                        // the page has something to show
  static std::vector<std::string> Bases();  // ids, open to the player
  static void Show(Node& page);
  static void Watch();  // looks from time to time, and tells the player of a document that has just become readable
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  struct Listed {
    std::string reference, chapter;
  };
  struct Shelf {
    std::string name;  // of the base; empty for what was given
    std::vector<Listed> documents;
  };
  struct Found {
    std::vector<Shelf> shelves;
    bool whole = true;  // all bases could be read
    size_t texts = 0;   // to search: counted until they are many
  };
  void Refresh();
  Task<> Browse();
  Task<> TryAgain();
  void AskLater();
  Task<> Search();
  void Filters(const std::vector<Shelf>& shelves);
  void Cards(const Shelf& shelf);
  static Task<size_t> TextsIn(std::string reference);
  std::string Said() const;
  static Task<Found> Read();
  static Task<> Announce(std::string reference);

  Ref<TextField> search_;
  Ref<Box> results_;
  Ref<ScrollView> view_;
  std::string said_;
  double nextLook_ = 0, again_ = 0;  // again: when to ask for what couldn't be had; 0: never
  int fills_ = 0;
};

}  // namespace Quelt::Creator

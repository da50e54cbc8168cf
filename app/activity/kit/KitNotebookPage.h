#pragma once
#include "app/activity/clues/KitSettings.h"
#include "app/interface/panels/CreatorUI.h"
#include "rooms/notebooks/Notebook.h"

namespace Quelt::Creator {

// The notebook as the player reads it: what they found at the left, one of it at the right. A change builds anew only
// the rows that look different.
class KitNotebookPage final : public Object {
 public:
  static constexpr const char *All = "all", *Pinned = "pinned", *Photos = "photos";  // filters; else a category
  explicit KitNotebookPage(Node& page);
  void Refresh();  // the notebook has changed
  void Select(const std::string& key);
  static const std::string& Selected();
  size_t Rows() const { return rows_.size(); }

  // One line of the list: a clue, a pin or a photo.
  struct Entry {
    std::string key, at, title, line, picture, icon;
    Color tone;
    bool important = false;
  };
  static std::vector<Entry> Entries(const Notebook& book, std::string_view filter, std::string_view search);

 private:
  struct Row {
    std::string key, said;
    Ref<Node> node;
  };
  void BuildChips();
  void BuildRows();
  void More();
  Node& BuildRow(const Entry& entry);
  void BuildDetail();  // this and what it holds: in KitDetail.cpp
  void Clue(Node& page, const NoteClue& clue);
  void Pin(Node& page, const NotePin& pin);
  void Photo(Node& page, const NotePhoto& photo);
  void PickLink(const std::string& clue);

  Ref<Box> chips_, detail_;
  Ref<TextField> search_;
  Ref<ScrollView> list_, detailView_;
  Ref<Node> empty_;
  std::vector<Entry> entries_;
  std::vector<Row> rows_;  // those that are built
  size_t wanted_ = 0;
  std::string chipsSaid_, detailSaid_, detailKey_;
  Own<CreatorModal> links_;
};

}  // namespace Quelt::Creator

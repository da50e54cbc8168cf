#pragma once
#include <filesystem>

#include "base/Event.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

class FolderRow;

// The contents of a folder, as a list: folders first. It has rows for what is seen alone, so that a folder of a hundred
// thousand files opens as quickly as any; the keys go through it as a whole.
class FolderView final : public Control, public KeysHandler {
 public:
  static constexpr float RowHeight = 44;
  struct Entry {
    std::string name;
    bool folder = false;
    uint64_t size = 0;
  };
  static FolderView& Make(Node& parent);
  static std::vector<Entry> Read(const std::string& path, const std::vector<std::string>& extensions,
                                 std::error_code& error);

  bool multiple = false;
  std::string emptyKey = "picker.empty";  // said where there is nothing
  Event<> marked;                         // other files are marked
  Event<const std::string&> opened;       // a folder, or a file that was clicked twice

  void Show(const std::string& path, const std::vector<std::string>& extensions);
  const std::string& path() const { return path_; }
  void Reveal(std::string_view name);       // scrolls there, and lights it up
  std::vector<std::string> Marked() const;  // whole paths

  void OnLateFrame() override;
  void OnSelect() override;
  void OnKeys(bool& taken) override;

 private:
  friend class FolderRow;
  void Click(size_t index, bool twice, bool add, bool range = false);
  void MarkTo(size_t index);
  void MoveTo(int index);
  std::string path_;
  std::vector<Entry> entries_;
  std::vector<size_t> marked_;
  int current_ = -1;     // the entry that was clicked last, or that the keys have come to
  bool byKeys_ = false;  // the keys have come there: it is lit, marked or not
  Ref<ScrollView> list_;
  Ref<Label> empty_;
  std::vector<Ref<FolderRow>> rows_;
  bool stale_ = false;
  Vector2 shownAt_;  // and how high the view was
};

}  // namespace Quelt::UI

#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"

namespace Quelt::Creator {

// The list from which one chooses a motion, a sound, a character, a step: at its field, ready to type into, in groups.
// What is marked can play at once.
//
//   Picker::Open(field, {.groups = {{"picker.here", rows}}, .chosen = id, .pick = {this, &X::Set}});
class Picker final : public Component {
 public:
  struct Row {
    std::string id, name, line, icon;
    std::function<Task<Own<Sprite>>()> picture = {};  // in place of the icon
    std::string find = {};                            // other words by which one finds it
  };
  struct Group {
    std::string titleKey;
    std::vector<Row> rows;
  };
  struct Setup {
    std::vector<Group> groups;
    std::string chosen = {}, begin = {};  // where it opens: else at what is chosen
    std::optional<Row> last = {};         // stays below the list, whatever one types: how to get one that isn't there
    Action<const std::string&> pick = {};
    Action<const std::string&> mark = {};  // the id on which one rests; none once that ends
    std::string searchKey = "list.search";
    bool loading = false;                         // more is on its way: see Update
    std::function<void(Node& card)> beside = {};  // fills a card beside the list, where there is room for it
  };
  static void Open(Box& field, Setup setup);
  static void OpenAt(Node& on, Vector2 pixel, Setup setup);  // on the canvas of that node
  static void Update(std::vector<Group> groups);             // while it is open: what was typed stays
  static void Close();                                       // nothing is picked
  static bool IsOpen();
  // Somebody chooses for a field there, or brings something new for it: until then it has to stay.
  static bool ServesFieldIn(const Node& page);
  static inline PerRun<Ref<Node>> awaiting;  // the field to which a list comes back, once something new was brought
  static constexpr float BesideWidth = 260;

  void OnFrame() override;
  void OnDestroy() override;

 private:
  friend class PickerRow;
  struct Shown {
    size_t group = 0;
    int row = -1;  // none: the group's title
    Ref<Node> node;
    Ref<Image> plate;
  };
  static void Begin(Node& on, Rect around, Setup setup);
  void Build();
  void Filter(const std::string& typed);
  void More();
  void Add(Shown& shown);
  Image& Plate(Node& parent, const Row& row, size_t index);
  void AddLast();
  Routine Fetch(std::function<Task<Own<Sprite>>()> picture, Ref<Image> into);
  void Place(Rect around);  // in units, from the lower left corner of the screen
  void Highlight(size_t index);
  void Step(int direction);
  void Pick(size_t index);
  size_t Find(std::string_view id) const;  // SIZE_MAX: it isn't shown
  const Row& RowOf(const Shown& shown) const {
    return setup_->groups[shown.group].rows[static_cast<size_t>(shown.row)];
  }

  static constexpr size_t Last = SIZE_MAX - 1;  // that below the list, as an index

  Live<Setup> setup_;
  Ref<Node> field_;
  std::vector<Shown> shown_;
  size_t built_ = 0, highlighted_ = SIZE_MAX;
  std::string typed_, playing_;
  double restsSince_ = 0;
  Ref<Box> panel_;
  Ref<ScrollView> list_;
  Ref<TextField> search_;
  Ref<Node> empty_;
  Ref<Image> last_;
};

}  // namespace Quelt::Creator

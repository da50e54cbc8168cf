#pragma once
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/toolbox/KindFilter.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Only.h"
#include "base/Task.h"

// Lists all that was placed in the space. A click on a row selects the thing and looks at it; it can be deleted there,
// and its clips played.
class ObjectsLister final : public Component {
 public:
  using Kind = Quelt::UI::QueltObjectKinds::Kind;
  static constexpr float Width = 440, RowHeight = 46;
  static constexpr double NamesEvery = 0.4;  // seconds
  static inline Only<ObjectsLister> Instance;
  static void Toggle();
  static void Press();  // on one of its buttons: it opens, closes, or comes back from its title
  static bool IsOpen() { return Instance && Instance->canvas_->enabled(); }

  void Open(bool open);
  void CreateList();
  bool Holds(Kind kind) const;
  void OnFrame() override;

 private:
  struct Row {
    Ref<RuntimeMadeObject> object;
    Kind kind;
    std::string name, folded;
  };
  static ObjectsLister& Make();
  void Build();
  Node& BuildRow(Node& shelf);
  void FillRow(Node& cell, size_t item);
  void Sift();
  void Search();  // for something else: it is shown from the top
  void Choose(RuntimeMadeObject& object);
  Task<> Delete(Ref<RuntimeMadeObject> object);

  Ref<Canvas> canvas_;
  Ref<Box> card_;
  Ref<Node> nothing_;
  Ref<Quelt::Creator::KindFilter> sift_;
  Ref<Quelt::Creator::CreatorShelf> shelf_;
  std::vector<Row> rows_;
  std::vector<size_t> matching_;
  Ref<RuntimeMadeObject> chosen_;
  int seen_ = -1;
  double nextNames_ = 0;
};

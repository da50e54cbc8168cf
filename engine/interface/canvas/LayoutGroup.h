#pragma once
#include "engine/interface/canvas/Layout.h"

struct Padding {
  float left = 0, right = 0, top = 0, bottom = 0;
  bool operator==(const Padding&) const = default;
  float Along(int axis) const { return axis ? top + bottom : left + right; }
  float Start(int axis) const { return axis ? top : left; }
};

enum class Align : uint8_t {
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};

// Arranges the children of its node; a node has one at most. Groups of one's own derive from it: `Wants` says how
// large the whole would like to be, `Arrange` sizes and places the items; first both for the width, then both
// for the height.
class LayoutGroup : public Component, public Sizer {
 public:
  const Padding& padding() const { return padding_; }
  Align align() const { return align_; }
  LayoutGroup& SetPadding(const Padding& padding) { return Set(padding_, padding); }
  LayoutGroup& SetAlign(Align align) { return Set(align_, align); }

  virtual void Arrange(int axis) = 0;
  // Whether it sets this size of its items; otherwise it goes by the size they have.
  virtual bool Controls(int axis) const { return true; }

  void Mark();         // something about it has changed
  void ForgetItems();  // which children take part has changed
  void OnEnable() override;
  void OnDisable() override;
  void OnChildrenChanged() override { ForgetItems(); }

 protected:
  std::span<Box* const> Items();  // the children that take part, in order
  Sizes ItemWants(Box& item, int axis) const;
  float Inner(int axis) const;       // its size without the padding
  float AlignShare(int axis) const;  // 0 at the left or top, 1 at the right or bottom

  template <class T>
  LayoutGroup& Set(T& field, const T& value) {
    if (field == value) return *this;
    field = value;
    Mark();
    return *this;
  }

 private:
  Padding padding_;
  Align align_ = Align::UpperLeft;
  Live<std::vector<Box*>> items_;
  Live<bool> collected_;
};

// Children one after another. What is left over goes to the flexible ones.
class LineLayout : public LayoutGroup {
 public:
  float spacing() const { return spacing_; }
  LineLayout& SetSpacing(float spacing) { return Put(spacing_, spacing); }
  LineLayout& SetPadding(const Padding& padding) {
    LayoutGroup::SetPadding(padding);
    return *this;
  }
  LineLayout& SetAlign(Align align) {
    LayoutGroup::SetAlign(align);
    return *this;
  }
  LineLayout& SetControl(bool width, bool height) { return Put(control_[0], width).Put(control_[1], height); }
  LineLayout& SetExpand(bool width, bool height) { return Put(expand_[0], width).Put(expand_[1], height); }

  Sizes Wants(int axis) override;
  void Arrange(int axis) override;
  bool Controls(int axis) const override { return control_[axis]; }

 protected:
  explicit LineLayout(int along) : along_(along) {}

 private:
  template <class T>
  LineLayout& Put(T& field, T value) {
    Set(field, value);
    return *this;
  }
  Sizes Expanded(Box& item, int axis) const;
  bool ShareEvenly(std::span<Box* const> items, float even) const;
  int along_;
  float spacing_ = 0;
  bool control_[2] = {true, true}, expand_[2] = {false, false};  // expand: all of them count as flexible
};

class RowLayout final : public LineLayout {
 public:
  RowLayout() : LineLayout(0) {}
};

class ColumnLayout final : public LineLayout {
 public:
  ColumnLayout() : LineLayout(1) {}
};

// Children in cells of one size, row by row: as many columns as fit, or a fixed number.
class GridLayout final : public LayoutGroup {
 public:
  GridLayout& SetCell(Vector2 size) {
    Set(cell_, size);
    return *this;
  }
  GridLayout& SetSpacing(Vector2 spacing) {
    Set(spacing_, spacing);
    return *this;
  }
  GridLayout& SetColumns(int columns) {
    Set(columns_, columns);
    return *this;
  }  // 0: as many as fit
  Vector2 cell() const { return cell_; }
  Vector2 spacing() const { return spacing_; }
  int ColumnCount();

  Sizes Wants(int axis) override;
  void Arrange(int axis) override;

 private:
  Vector2 cell_{100, 100}, spacing_;
  int columns_ = 0;
};

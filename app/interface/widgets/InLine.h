#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// Brings edges into line once a part is laid out, before it is seen for the first time.
class InLine : public Component {
 public:
  void OnEnable() override;
  void OnDisable() override;

 protected:
  virtual void Settle() = 0;
  enum Side : uint8_t { Left, Right };
  // How far it is to the edge of the card, or to what stands beside it.
  float RoomAt(Side side) const;
  bool Reaches(Side side) const;                 // the edge of its row
  void WidenGround(Side side, float out) const;  // of a button: beyond its own edge

 private:
  void Look();
  bool settled_ = false;
};

// A button without a frame has a margin that nobody sees. Where it begins or ends a row, its words stand in line with
// what is above and below, and only the ground that it gets under the pointer reaches further.
class WordsInLine final : public InLine {
 public:
  bool fillsRow = false;  // its words begin at the left, though it is as wide as the row

 protected:
  void Settle() override;

 private:
  bool IsOneOfSeveral() const;  // tabs and the like keep their grounds apart
};

// The same for a sign without a frame, such as the cross of a window: it is seen where the row ends. Those beside it
// move as well, and all gaps stay alike.
class SignInLine final : public InLine {
 protected:
  void Settle() override;

 private:
  bool IsBare() const;
  const SignInLine* Last(Side side) const;  // of the signs that end the row there, itself among them
};

// The scroll bar of a list lies in the margin of its card, if there is one: what scrolls is as wide as what doesn't.
class BarInMargin final : public InLine {
 protected:
  void Settle() override;
};

// For a column of headings and rows whose ground shows only the chosen one: the signs of the rows, `inset` within them,
// stand below the headings, and the ground reaches out to the left.
void RowsInLine(Node& column, float inset);

}  // namespace Quelt::UI

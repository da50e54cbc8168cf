/*
 * Finds edges on the screen that nearly meet, and tells them as lines of text. For each overlay
 * canvas the visuals are collected first; then one walk down the tree works out what each node
 * shows, compares the children of a node with each other and hands their outermost edges up to the
 * parent. Fields are gathered on that walk and compared after it, since they may lie in different
 * branches. Much of the code decides which differences are no mistake, such as centred things,
 * signs with air around them or heads of columns.
 */
#include "tests/pictures/NearEdges.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "app/interface/focus/QueltField.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "tests/pictures/Veil.h"

namespace Edges {

constexpr float Met = 2, Apart = 24, FieldsApart = 40;  // dots: below, edges meet; above, they belong to two columns

enum Side : uint8_t { Left, Right };

// An edge counts only if its place was meant: a text that ends somewhere, or what stands in the middle, meets nothing.
struct Edge {
  float at = 0;
  bool meant = false;
  // The node that shows this edge. It stays the same while the edge is handed up through the
  // parents, so that a report names what one sees.
  const Node* who = nullptr;
};

// The area is the union of what is shown. The sides are kept apart from it, as they may be moved
// to a frame's inner edge or to a plate behind while the area stays.
struct Shown {
  Rect area;
  Edge sides[2];
};

float EdgeOf(const Rect& area, Side side) { return side == Left ? area.x : area.right(); }

// A LayoutSize that is switched off does not count: the layout group places such a node as usual.
bool Ignored(const Node& node) {
  const auto* size = node.Get<LayoutSize>();
  return size && size->enabled() && size->ignored();
}

// Whether its place in the parent holds it to this side.
bool Held(const Node& node, Side side) {
  const Box* box = node.Get<Box>();
  const Node* parent = node.parent();
  const Box* around = parent ? parent->Get<Box>() : nullptr;
  if (!box || !around) return false;
  const auto* group = parent->Get<LayoutGroup>();
  // True where the node's own anchors decide its place, and not a layout group.
  const bool placed = !group || !group->enabled() || Ignored(node);
  if (placed && (side == Left ? box->anchorMin().x == 0 : box->anchorMax().x == 1)) return true;
  const Vector3 at = node.localPosition();
  const float scale = node.localScale().x, inner = placed         ? 0
                                                   : side == Left ? group->padding().left
                                                                  : -group->padding().right;
  // Otherwise the distance is measured in the parent's own units. With a parent from -100 to 100,
  // a left padding of 10 and a child at -70 whose box begins at -20, it is -70 - 20 + 100 - 10 =
  // 0, so the child is held.
  return std::abs(at.x + EdgeOf(box->rect(), side) * scale - EdgeOf(around->rect(), side) - inner) < 1;
}

// A label is called by its first line; anything else by its node's name and up to 24 characters of
// a label found below it.
std::string NameOf(const Node* node) {
  if (const auto* label = node->Get<Label>()) return "'" + label->text().substr(0, label->text().find('\n')) + "'";
  std::string name = node->name;
  if (const auto* label = node->Below<Label>()) name += " '" + label->text().substr(0, 24) + "'";
  return name;
}

// Serves one canvas and one walk. Its maps are keyed by plain pointers to nodes, so it must not be
// used after the tree has changed.
class Finder {
 public:
  std::string found;

  // Canvases within this one are taken in as well. Visuals that are switched off are left out, so
  // a node that is not in the map shows nothing itself.
  void Collect(Canvas& canvas) {
    for (const Canvas::Part& part : canvas.Parts()) {
      if (part.canvas)
        Collect(*part.canvas);
      else if (part.visual->enabled())
        visuals_[&part.visual->node()] = part.visual;
    }
  }

  // Whether people see nothing but this canvas, or what lies behind it is veiled.
  bool Covers() const {
    return std::ranges::any_of(visuals_, [](const auto& one) {
      const auto* image = dynamic_cast<const Image*>(one.second);
      // The alpha of the groups around it counts too, so a veil that is still fading in is judged
      // by what one sees of it.
      return image &&
             IsVeil(PixelArea(*one.first, image->box().rect()), image->color().a * Group::Of(*one.first).alpha);
    });
  }

  // Gives what the node and everything below it shows, or nothing. The ground is a copy: a plate
  // changes it for what lies on it and leaves the siblings alone. Before the first plate there is
  // no ground, and no edges are compared. Sliders, signs, quiet rows and filters on a ground count
  // as one piece, and their children are not looked at.
  std::optional<Shown> Look(const Node& node, std::optional<Color> ground, const Node* panel = nullptr) {
    if (const auto* slider = node.Get<Slider>(); slider && ground) return Whole(node);
    if (ground && IsSign(node)) return Sign(*node.Get<Quelt::UI::QueltButton>());
    if (ground && (IsQuietRow(node) || IsFilter(node))) return Whole(node);
    std::optional<Shown> all;
    bool plate = false;
    // Comes before the node's own plate may become the panel, so a field is listed under the plate
    // it lies on.
    if (IsField(node)) fields_[panel].push_back({PixelArea(node, node.Get<Box>()->rect()), &node});
    if (const auto own = Own(node, ground, plate)) all = own;
    if (!plate) plate = Backed(node, ground);
    if (plate) panel = &node;
    std::vector<std::pair<const Node*, Shown>> parts;
    for (const Node* child : node.children()) {
      if (!child->active() || child->Get<Scrollbar>() || child->name == "Caret") continue;
      // Kept in the order of the children, as the comparison of rows takes neighbours from it.
      if (auto part = Look(*child, ground, panel)) parts.emplace_back(child, WithoutFrame(*part, *child, node));
    }
    CompareHeights(node, ground);
    if (ground) {
      Compare(node, parts, panel);
      CompareRows(node, parts);
    }
    // The parts are merged after the comparisons, which need them one by one.
    for (const auto& [child, part] : parts) Add(all, part, *child, node);
    // Must come last, as it empties the parts. By the time the parent compares its rows, each
    // child walked to its end has left its parts here.
    rows_[&node] = std::move(parts);
    return all;
  }

  // Fields below each other begin at one place, whatever their names are.
  void CompareFields() {
    for (const auto& [panel, fields] : fields_) {
      if (!panel) continue;
      for (const Field& a : fields) {
        for (const Field& b : fields) {
          // The y axis points up, so a gap of zero or more means that a stands above b. Both
          // orders of a pair come by, and this lets one of them through. Left edges at 100 and 112
          // are 12 apart and get told; at 100 and 150 they count as two columns.
          const float gap = a.area.y - b.area.top(), apart = std::abs(a.area.x - b.area.x);
          if (gap < 0 || gap > a.area.height * 5 || apart <= Met || apart >= FieldsApart) continue;
          // Both get the same y and height, so that just their widths are compared. They must
          // share at least half the width of the upper one.
          if (Common({a.area.x, 0, a.area.width, 1}, {b.area.x, 0, b.area.width, 1}).width < a.area.width / 2) continue;
          Say("of fields", {a.area.x, true, a.node}, {b.area.x, true, b.node}, *panel);
        }
      }
    }
  }

 private:
  // A button with an icon, no label and next to no ground of its own.
  static bool IsSign(const Node& node) {
    const auto* button = node.Get<Quelt::UI::QueltButton>();
    return button && !button->label && button->icon && (!button->background || button->background->color().a < 0.1f);
  }

  // What adds one more to a list is as wide as its rows. Its words begin where theirs do, which lie on plates.
  static bool IsQuietRow(const Node& node) {
    const auto* button = node.Get<Quelt::UI::QueltButton>();
    const auto* row = node.Get<RowLayout>();
    const Node* sign = node.Child("IconImage");
    const auto* picture = sign ? sign->Get<Image>() : nullptr;
    return button && button->variant == Quelt::UI::ButtonVariant::Ghost && row && row->align() == Align::MiddleLeft &&
           picture && picture->sprite() && picture->sprite()->name == "add";
  }

  // One of them shows the ground that all have.
  static bool IsFilter(const Node& node) {
    const auto* ground = node.Get<Quelt::UI::QueltButtonGround>();
    return ground && ground->kind == Quelt::UI::QueltButtonGround::Kind::Filter;
  }

  // Both sides start as meant; for labels, Own takes that back where it does not hold.
  static Shown At(const Rect& area, const Node& node) {
    return {area, {{area.x, true, &node}, {area.right(), true, &node}}};
  }

  // A slider's handle takes all of its box in turn.
  static std::optional<Shown> Whole(const Node& node) {
    const Rect area = SeenArea(node, node.Get<Box>()->rect());
    // What is less than a dot wide or high counts as not shown.
    if (area.width < 1 || area.height < 1) return {};
    return At(area, node);
  }

  // Signs have air around them in their own pictures.
  static std::optional<Shown> Sign(const Quelt::UI::QueltButton& button) {
    constexpr float Drawn = 0.7f;
    const Box& box = button.icon->box();
    // An icon of size 40 counts as a square of 28 around the middle of its box.
    const float size = Drawn * button.icon->format().size;
    const Vector2 middle = box.rect().center();
    const Rect area = SeenArea(box.node(), {middle.x - size / 2, middle.y - size / 2, size, size});
    if (area.width < 1 || area.height < 1 || Group::Of(button.node()).alpha < 0.1f) return {};
    return At(area, button.node());
  }

  struct Field {
    Rect area;
    const Node* node;
  };

  // What one sees of a button or a field in a row: the plate of it.
  const Node* PlateOf(const Node& part, std::optional<Color> ground) const {
    // Null means that there is no plate to compare, and the row goes on to its next part.
    if (!part.active() || Ignored(part) || Group::Of(part).alpha < 0.1f) return nullptr;
    if (const auto* button = part.Get<Quelt::UI::QueltButton>())
      return button->background && button->background->color().a > 0.1f ? &part : nullptr;
    const auto* field = part.Get<Quelt::UI::QueltField>();
    if (!field || !field->input) return part.Get<DropDown>() ? &part : nullptr;
    bool plate = false;  // none where it has the colour of its row
    // Changes only this method's copy of the ground; what is asked for here is the flag.
    Own(field->input->node(), ground, plate);
    return plate ? &field->input->node() : nullptr;
  }

  void CompareHeights(const Node& row, std::optional<Color> ground) {
    // Heights of 40 and 44 are told as a slip. A difference of up to 1 is let pass, and from 9 on
    // the two are taken for different kinds.
    constexpr float Same = 1, TwoKinds = 9;  // dots
    if (!row.Get<RowLayout>() || row.Get<Button>()) return;
    const Node* before = nullptr;
    for (const Node* part : row.children()) {
      const Node* plate = PlateOf(*part, ground);
      if (!plate) continue;
      // Without what a button grows under the mouse.
      const auto high = [&](const Node& node) {
        return node.Get<Box>()->height() * row.world().Direction({0, 1, 0}).Length();
      };
      const float more = before ? std::abs(high(*plate) - high(*before)) : 0;
      if (more > Same && more < TwoKinds)
        Say("of heights", {high(*before), true, before}, {high(*plate), true, plate}, row);
      // Parts without a plate do not get here, so two plates are compared across a label that
      // stands between them.
      before = plate;
    }
  }

  // Counts a text field or a drop-down in a row that a label leads. It climbs to the part that
  // lies directly in the nearest row; the row's first child must be another node and have a label.
  static bool IsField(const Node& node) {
    if (!node.Get<Box>() || !node.shown() || !(node.Get<TextField>() || node.Get<DropDown>())) return false;
    const Node* part = &node;
    while (part->parent() && !part->parent()->Get<RowLayout>()) part = part->parent();
    return part->parent() && part->parent()->children()[0] != part && part->parent()->children()[0]->Get<Label>();
  }

  // What the node itself shows. A plate becomes the ground of what lies on it.
  std::optional<Shown> Own(const Node& node, std::optional<Color>& ground, bool& plate) const {
    const auto found = visuals_.find(&node);
    if (found == visuals_.end()) return {};
    const auto* graphic = dynamic_cast<const Graphic*>(found->second);
    if (!graphic || dynamic_cast<const Gradient*>(graphic)) return {};
    const Color colour = graphic->color();
    const float strength = colour.a * graphic->tint().a;  // what fades as a whole keeps its plates till it is gone
    const Rect area = SeenArea(node, VisualArea(*graphic));
    // Too faint, or too small to see: then it is no plate either, and the ground stays as it was.
    if (strength < 0.1f || Group::Of(node).alpha < 0.1f || area.width < 1 || area.height < 1) return {};
    Shown shown = At(area, node);
    if (const auto* label = dynamic_cast<const Label*>(graphic)) {
      if (label->text().empty()) return {};
      const Rect words = VisualArea(*label), box = label->box().rect();
      // Words mean a side where they reach the edge of their box. In a box from 0 to 100, words
      // from 0 to 60 mean their left side and not their right one.
      for (Side side : {Left, Right}) shown.sides[side].meant = std::abs(EdgeOf(words, side) - EdgeOf(box, side)) < 1;
      // Where lines wrap, their right end depends on the words, unless they are aligned to it.
      if (label->format().wrap) shown.sides[Right].meant = label->format().alignX == AlignX::Right;
      if (label->format().alignX == AlignX::Center) shown.sides[Left].meant = false;  // they fill it by chance
      return shown;
    }
    const auto* image = dynamic_cast<const Image*>(graphic);
    // Just sliced images can become plates; pictures of other modes have edges but give no ground
    // to what lies on them.
    if (!image || image->mode() != Image::Mode::Sliced) return shown;
    // Without a ground each channel starts at -1, which no colour comes near, so the first sliced
    // image that is strong enough becomes a plate.
    const Color under = ground.value_or(Color{-1, -1, -1, 1});
    const Color mixed{Lerp(under.r, colour.r, strength), Lerp(under.g, colour.g, strength),
                      Lerp(under.b, colour.b, strength), 1};
    const float contrast =
        std::max({std::abs(mixed.r - under.r), std::abs(mixed.g - under.g), std::abs(mixed.b - under.b)});
    // White at a strength of 0.2 on a grey of 0.95 gives 0.96. That difference of 0.01 is too
    // small, so the image counts as not there and the ground stays.
    if (contrast < 0.012f) return {};
    plate = true;
    ground = mixed;
    return shown;
  }

  // The frame of a chosen picture may reach into the margin: the picture itself stands in line.
  static Shown WithoutFrame(Shown shown, const Node& child, const Node& node) {
    constexpr float Widest = 4;  // dots
    const auto* group = node.Get<LayoutGroup>();
    if (!group || Ignored(child) || !child.Get<Image>()) return shown;
    const Rect around = PixelArea(node, node.Get<Box>()->rect());
    for (Side side : {Left, Right}) {
      const float margin = side == Left ? group->padding().left : group->padding().right;
      // Positive where the part reaches out over the edge, on either side. With the edge at 100, a
      // margin of -3 and a picture at 97 it is 3, and the side is moved to 100.
      const float edge = EdgeOf(around, side), beyond = (edge - shown.sides[side].at) * (side == Left ? 1.0f : -1.0f);
      if (margin < 0 && beyond > 0 && beyond <= Widest) shown.sides[side].at = edge;
    }
    return shown;
  }

  // Some cards have their plate as a part that fills them.
  bool Backed(const Node& node, std::optional<Color>& ground) const {
    for (const Node* child : node.children()) {
      bool plate = false;
      // Such a part is known by its name and by being left out of the layout. Own also sets the
      // ground, so the siblings are judged against this plate.
      if (child->active() && Ignored(*child) && child->name == "Plate" && Own(*child, ground, plate)) return plate;
    }
    return false;
  }

  static void Add(std::optional<Shown>& all, const Shown& part, const Node& child, const Node& node) {
    const auto* box = node.Get<Box>();
    const auto* group = node.Get<LayoutGroup>();
    if (box && (!group || Ignored(child)) && !child.Get<Canvas>()) {  // shades, and signs that sit on a corner
      const Rect around = PixelArea(node, box->rect());
      // What sticks out of its parent is dropped here and does not widen it. Children placed by a
      // layout group are kept, as their frames may reach into the margin.
      if (part.area.x < around.x - Met || part.area.right() > around.right() + Met) return;
    }
    Shown added = part;
    // An edge stays meant only while each level on the way up holds it to that side; one parent
    // that centres it ends this for good.
    for (Side side : {Left, Right}) added.sides[side].meant &= Held(child, side);
    if (!all) {
      all = added;
      return;
    }
    // The outermost edge wins and brings its node and its meaning along. Of two at the same place,
    // the first stays.
    if (added.sides[Left].at < all->sides[Left].at) all->sides[Left] = added.sides[Left];
    if (added.sides[Right].at > all->sides[Right].at) all->sides[Right] = added.sides[Right];
    const float x = std::min(all->area.x, part.area.x), y = std::min(all->area.y, part.area.y);
    all->area = {x, y, std::max(all->area.right(), part.area.right()) - x,
                 std::max(all->area.top(), part.area.top()) - y};
  }

  using Parts = std::vector<std::pair<const Node*, Shown>>;

  // They may overlap by one dot and still count as one above the other.
  static bool Above(const Rect& a, const Rect& b) { return a.y >= b.top() - 1; }

  // Something of the same row stands further out.
  static bool First(const Parts& parts, const Shown& one, Side side) {
    return std::ranges::none_of(parts, [&](const auto& other) {
      const Rect &a = one.area, &b = other.second.area;
      // Compares addresses, so the one asked about must be an element of these parts and not a
      // copy of it.
      if (&other.second == &one || Ignored(*other.first) || Above(a, b) || Above(b, a)) return false;
      return side == Left ? b.x < a.x - Met : b.right() > a.right() + Met;
    });
  }

  // The heads of columns stand above what the rows show, which lie on plates.
  static void FindParts(const Node& node, bool onlyWords, std::vector<Rect>& found) {
    if (!node.active()) return;
    const auto* label = node.Get<Label>();
    if (label && !label->text().empty())
      found.push_back(PixelArea(node, VisualArea(*label)));
    else if (node.Get<Image>() && !onlyWords)
      found.push_back(PixelArea(node, node.Get<Box>()->rect()));
    for (const Node* child : node.children()) FindParts(*child, onlyWords, found);
  }
  // All names but one must line up with something in the rows, and at least two: of four names
  // three are needed, of two both, and a single name does not make a head.
  static bool IsHeadOf(const Node& head, const Node& rows) {
    if (!head.Get<RowLayout>() || head.Get<Image>()) return false;
    std::vector<Rect> names, parts;
    FindParts(head, true, names);
    for (const Node* child : rows.children()) FindParts(*child, false, parts);
    const auto met = std::ranges::count_if(names, [&](const Rect& name) {
      return std::ranges::any_of(parts, [&](const Rect& part) {
        return std::abs(part.x - name.x) <= Met || std::abs(part.right() - name.right()) <= Met;
      });
    });
    return met >= std::max<ptrdiff_t>(std::ssize(names) - 1, 2);  // one column may be empty
  }
  static bool IsHead(const Parts& parts, const Node& part) {
    return std::ranges::any_of(parts,
                               [&](const auto& one) { return one.first != &part && IsHeadOf(part, *one.first); });
  }

  // Rows of tabs may lie on one plate that stands beside them in the tree: it is what people see.
  static Parts OnGrounds(Parts parts) {
    // A copy, so that sides already replaced in this loop are not taken over by parts that come
    // later.
    const Parts grounds = parts;
    for (auto& [part, shown] : parts) {
      if (Ignored(*part)) continue;
      for (const auto& [ground, plate] : grounds) {
        const Rect &a = shown.area, &b = plate.area;
        if (!Ignored(*ground) || !ground->Get<Image>() || a.y < b.y - Met || a.top() > b.top() + Met) continue;
        if (a.x < b.x - Met || a.right() > b.right() + Met) continue;
        // The area stays the part's own, so it is still compared at its own height.
        for (Side side : {Left, Right}) shown.sides[side] = plate.sides[side];
      }
    }
    return parts;
  }

  // Tells pairs of parts, one above the other, whose edges on one side are close without meeting.
  // Both edges must be meant, be the outermost of their row and not lie at the edge of a panel.
  void Compare(const Node& node, const Parts& bare, const Node* panel) {
    const Parts parts = OnGrounds(bare);
    for (Side side : {Left, Right}) {
      // Keeps the pairs of places already told for this side, so that ten rows with the same slip
      // make one line. Places 100 and 112 become the key 1000112.
      std::set<int> told;
      for (size_t i = 0; i < parts.size(); ++i) {
        for (size_t j = 0; j < parts.size(); ++j) {
          const auto &a = parts[i].second, &b = parts[j].second;
          if (i == j || !Above(a.area, b.area) || Ignored(*parts[i].first) || Ignored(*parts[j].first)) continue;
          const Edge &x = a.sides[side], &y = b.sides[side];
          const float apart = std::abs(x.at - y.at);
          // Signs with air in their pictures widen what counts as met.
          const float met = std::max({Met, AirOf(*x.who), AirOf(*y.who)});
          if (apart <= met || apart >= Apart || AtEdge(panel, x, side) || AtEdge(panel, y, side) ||
              !Meant(x, *parts[i].first, side) || !Meant(y, *parts[j].first, side) || !First(parts, a, side) ||
              !First(parts, b, side) || AreOneKind(*x.who, *y.who, side) || InOneMiddle(a, b))
            continue;
          // This goes through whole subtrees, so it is asked after the other tests have thinned
          // out the pairs.
          if (IsHead(parts, *parts[i].first) || IsHead(parts, *parts[j].first)) continue;
          if (told.insert(static_cast<int>(std::min(x.at, y.at) * 10000 + std::max(x.at, y.at))).second)
            Say(side == Left ? "left" : "right", x, y, node);
        }
      }
    }
  }

  // Signs have air around them in their own pictures.
  static float AirOf(const Node& node) {
    // A sign 24 high is allowed 6 dots, and a slender one about 10. Small ones get at least 5, and
    // pictures above 40 get just those 5.
    constexpr float Share = 0.25f, Slender = 0.42f, Usual = 5, LargestSign = 40;
    const auto* image = node.Get<Image>();
    if (!image || image->mode() != Image::Mode::Whole) return 0;
    const float size = PixelArea(node, image->box().rect()).height;
    const bool isSlender = image->sprite() && image->sprite()->name.starts_with("chevron_");
    return size > LargestSign ? Usual : std::max(Usual, (isSlender ? Slender : Share) * size);
  }

  // A line may part a whole panel, and a plate may fill it, up to the next panel beside it.
  bool AtEdge(const Node* panel, const Edge& edge, Side side) const {
    // The panel's own edge is no column, so lines and plates that reach it are not compared with
    // what stands further in.
    if (panel && std::abs(EdgeOf(PixelArea(*panel, panel->Get<Box>()->rect()), side) - edge.at) <= Met) return true;
    const Rect own = PixelArea(*edge.who, edge.who->Get<Box>()->rect());
    return std::ranges::any_of(visuals_, [&](const auto& one) {
      const auto* plate = dynamic_cast<const Image*>(one.second);
      if (!plate || plate->mode() != Image::Mode::Sliced || plate->color().a < 0.9f) return false;
      const Rect beside = PixelArea(*one.first, plate->box().rect());
      // The neighbour must touch the edge with its opposite side and be at least as high as what
      // ends there.
      return std::abs(EdgeOf(beside, side == Left ? Right : Left) - edge.at) <= Met && beside.y <= own.y + Met &&
             beside.top() >= own.top() - Met;
    });
  }

  // Such as lines of centred words, or the signs of a rail and the lines between them.
  static bool InOneMiddle(const Shown& a, const Shown& b) {
    const bool words = a.sides[Left].who->Get<Label>() && b.sides[Left].who->Get<Label>();
    return std::abs(a.area.center().x - b.area.center().x) <= Met &&
           (words || (IsSign(*a.sides[Left].who) || IsSign(*b.sides[Left].who)));
  }

  // What stands within another row of the same list, where only the chosen one shows the ground that all have.
  static bool IsInRowLike(const Node& row, const Node& part, Side side) {
    // Climbs from the part to the node that is a sibling of the row, or to null where the part
    // stands elsewhere.
    const Node* at = &part;
    while (at && at->parent() != row.parent()) at = at->parent();
    const auto edge = [&](const Node& node) { return EdgeOf(PixelArea(node, node.Get<Box>()->rect()), side); };
    return at && at != &row && at->name == row.name && std::abs(edge(*at) - edge(row)) <= Met;
  }

  // Of things that one presses, some may show the ground that all of them have. Below a plate, that ground counts.
  static bool AreOneKind(const Node& a, const Node& b, Side side) {
    if (IsInRowLike(a, b, side) || IsInRowLike(b, a, side)) return true;
    const auto edge = [&](const Node& node) {
      const Node* whole = &node;
      // Goes up to the outermost button, so that what counts is the place of the whole thing that
      // one presses.
      for (const auto* at = node.Above<Button>(); at; at = whole->parent()->Above<Button>()) whole = &at->node();
      return EdgeOf(PixelArea(*whole, whole->Get<Box>()->rect()), side);
    };
    const bool words = a.Get<Label>() || b.Get<Label>() || IsSign(a) || IsSign(b);
    // Words and signs are let off just where both stand in buttons; loose words beside a button
    // are still compared.
    return (!words || (a.Above<Button>() && b.Above<Button>())) && std::abs(edge(a) - edge(b)) <= Met;
  }

  // In a list, what stands at the far end of each row is one column: it begins or ends at one place.
  void CompareRows(const Node& node, const Parts& parts) {
    for (size_t i = 1; i < parts.size(); ++i) {
      const Node &above = *parts[i - 1].first, &below = *parts[i].first;
      // Rows with an image of their own are compared only with rows that have one too, and a head
      // without a plate not with the rows below it.
      if (!above.Get<RowLayout>() || !below.Get<RowLayout>() || !above.Get<Image>() != !below.Get<Image>()) continue;
      const Parts &first = rows_[&above], &second = rows_[&below];
      for (const auto& [one, a] : first) {
        // Columns are matched by the names of their nodes, so a part with no namesake in the next
        // row is passed over.
        const auto same = std::ranges::find(second, one->name, [](const auto& part) { return part.first->name; });
        if (same == second.end() || !AfterSpring(*one) || !AfterSpring(*same->first)) continue;
        const Rect x = PixelArea(*one, one->Get<Box>()->rect()),
                   y = PixelArea(*same->first, same->first->Get<Box>()->rect());
        const float drawn = std::abs(a.sides[Right].at - same->second.sides[Right].at);
        // One shared place is enough. Buttons 80 and 50 wide that end at the same right edge give
        // 0 and are not told.
        const float apart = std::min({std::abs(x.x - y.x), std::abs(x.right() - y.right()), drawn});
        if (apart > Met && apart < FieldsApart) Say("of rows", a.sides[Right], same->second.sides[Right], node);
      }
    }
  }

  // True where an active sibling before it takes up the free width of the row and so pushes it to
  // the far end.
  static bool AfterSpring(const Node& part) {
    const auto parts = part.parent()->children();
    return std::any_of(parts.begin(), std::ranges::find(parts, &part), [](const Node* before) {
      const auto* size = before->active() ? before->Get<LayoutSize>() : nullptr;
      return size && !size->ignored() && size->width().flexible > 0;
    });
  }

  static bool Meant(const Edge& edge, const Node& part, Side side) { return edge.meant && Held(part, side); }

  // The number is rounded and signed, second minus first: places 100 and 112 give 12. For heights
  // the edges carry heights instead of places.
  void Say(const char* side, const Edge& a, const Edge& b, const Node& node) {
    found += std::string("edges ") + side + " " + std::to_string(std::lround(b.at - a.at)) + ": " + NameOf(a.who) +
             " | " + NameOf(b.who) + " (" + (node.parent() ? node.parent()->name + "/" : "") + node.name + ")\n";
  }

  std::map<const Node*, const Visual*> visuals_;
  std::map<const Node*, Parts> rows_;
  std::map<const Node*, std::vector<Field>> fields_;  // by the panel they lie on
};

}  // namespace Edges

// Gives one line for each finding on the overlay canvases, and an empty text if there is none.
std::string NearEdges() {
  std::string found;
  for (Canvas* canvas : Canvas::Sorted()) {
    if (canvas->Root().kind() != Canvas::Kind::Overlay) continue;
    Edges::Finder finder;
    finder.Collect(*canvas);
    // What was found on the canvases before this one is dropped, as people no longer see it. This
    // relies on the canvases being sorted from back to front.
    if (finder.Covers()) found.clear();
    finder.Look(canvas->node(), {});
    // Needs the walk before it, which fills the list of fields.
    finder.CompareFields();
    found += finder.found;
  }
  return found;
}

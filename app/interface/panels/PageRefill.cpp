#include "app/interface/panels/PageRefill.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

namespace {

// Finds a node again after its page was built anew: by its name, and how many before it have the same one.
struct Way {
  struct Step {
    std::string name;
    int before = 0;
  };
  std::vector<Step> steps;

  Way(const Node& top, const Node& node) {
    for (const Node* at = &node; at != &top; at = at->parent()) {
      Step step{at->name};
      for (const Node* other : at->parent()->children()) {
        if (other == at) break;
        if (other->active() && other->name == at->name) ++step.before;
      }
      steps.insert(steps.begin(), std::move(step));
    }
  }
  Node* From(Node& top) const {
    Node* at = &top;
    for (const Step& step : steps) {
      int left = step.before;
      const auto is = [&](const Node* child) { return child->active() && child->name == step.name && left-- == 0; };
      const auto found = std::ranges::find_if(at->children(), is);
      if (found == at->children().end()) return nullptr;
      at = *found;
    }
    return at;
  }
};

// How far a list is scrolled: one on the page, or one that the page itself lies in.
struct Scrolled {
  Ref<Node> top;
  Way way;
  Vector2 place, fresh;  // where its content lay, and where it lies now unless the page has scrolled it
  static bool Is(const ScrollView& view) {
    return view.content() && view.Overflow() != Vector2{} && view.position() != Vector2{0, 1};
  }
  ScrollView* Find() const {
    Node* node = top ? way.From(*top) : nullptr;
    ScrollView* view = node ? node->Get<ScrollView>() : nullptr;
    return view && view->content() ? view : nullptr;
  }
};

// The field on the page that the keys are for.
const TextField* FieldIn(const Node& page) {
  const Node* selected = EventSystem::Selected();
  return selected && selected->IsBelow(page) ? selected->Get<TextField>() : nullptr;
}

}  // namespace

bool CreatorUI::InUse(const Node& page) {
  if (!page.shown()) return false;
  if (PointerModule::Holds(page) || Picker::ServesFieldIn(page)) return true;
  if (const TextField* field = FieldIn(page); field && field->typing()) return true;
  return std::ranges::any_of(Control::All(), [&](Control* control) {
    const auto* list = As<DropDown>(*control);
    return list && list->isOpen() && list->node().IsBelow(page);
  });
}

void CreatorUI::Refill(Node& page, const Action<>& build) { PageRefill::Ask(page, {&page}, build); }

void CreatorModal::Refill(const Action<>& build) {
  if (card) PageRefill::Ask(card->node(), {&body->node(), &footer->node()}, build);
}

void PageRefill::Ask(Node& page, std::vector<Node*> parts, const Action<>& build) {
  PageRefill& refill = page.Need<PageRefill>();
  refill.parts_.assign(parts.begin(), parts.end());
  refill.build_ = build;
  // One may have left a field for the next one, where the typing is just about to begin.
  if (CreatorUI::InUse(page) || FieldIn(page)) return refill.Wake();
  refill.FillNow();
}

void PageRefill::OnCreate() {
  UI::QueltLoc::Changed().Listen(this, &PageRefill::Renew);
  UI::QueltUiScale::Changed().Listen(this, &PageRefill::Renew);
}

void PageRefill::OnFrame() {
  // What is pressed beside the page might move with it.
  const Canvas* canvas = Canvas::Of(node());
  if (build_ && (CreatorUI::InUse(node()) || (canvas && PointerModule::Holds(canvas->Root().node())))) return;
  Rest();
  FillNow();
}

void PageRefill::FillNow() {
  if (!build_) return;
  last_ = std::exchange(build_, {});
  const Ref<PageRefill> alive = *this;
  const Action<> build = last_;
  std::vector<Node*> parts;
  for (const Ref<Node>& part : parts_) {
    if (part) parts.push_back(part.Get());
  }
  Fill(parts, build);
  if (!alive || parts.empty()) return;
  const auto first = std::ranges::find_if(parts[0]->children(), &Node::active);
  itsFirst_ = first == parts[0]->children().end() ? nullptr : *first;
}

void PageRefill::Renew() {
  if (build_ || !itsFirst_ || !itsFirst_->active()) return;
  build_ = last_;
  Wake();
}

void PageRefill::ScrollBack(ScrollView& list, Vector2 place) {
  Layout::Update();
  list.content()->SetAnchoredPosition(place);
  list.Settle();
}

void PageRefill::Fill(const std::vector<Node*>& parts, const Action<>& build) {
  std::vector<Scrolled> lists;
  std::optional<std::pair<Ref<Node>, Way>> selected;
  for (Node* part : parts) {
    if (const auto* around = part->Above<ScrollView>(); around && Scrolled::Is(*around))
      lists.push_back({around->node(), Way(*around, *around), around->content()->anchoredPosition(),
                       around->content()->anchoredPosition()});
    for (const ScrollView* list : part->AllBelow<ScrollView>(false)) {
      if (&list->node() != part && Scrolled::Is(*list))
        lists.push_back({*part, Way(*part, *list), list->content()->anchoredPosition(), {}});
    }
    const Node* now = EventSystem::Selected();  // a field would begin to be typed in again
    if (now && now != part && now->IsBelow(*part) && !now->Get<TextField>()) selected.emplace(*part, Way(*part, *now));
  }
  for (Node* part : parts) CreatorUI::Clear(*part);
  build();
  std::erase_if(lists, [](const Scrolled& list) {
    const ScrollView* view = list.Find();
    return !view || view->content()->anchoredPosition() != list.fresh;
  });
  for (const Scrolled& list : lists) ScrollBack(*list.Find(), list.place);
  Node* again = selected && selected->first ? selected->second.From(*selected->first) : nullptr;
  if (again && !EventSystem::Selected() && !again->Get<TextField>()) EventSystem::Current()->Select(again);
}

}  // namespace Quelt::Creator

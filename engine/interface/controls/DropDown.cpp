/*
 * Opens a list of options over the canvas and brings the picked one back into the control. Open
 * copies the hidden template, lays a blocker one order beneath it, has Fill make an item for each
 * option and PlaceList fit the result into the root canvas. A pick reaches Choose through the
 * item's toggle. Whether the list is open is known only from list_, and Close clears it together
 * with blocker_. Changes of options and value end in ShowCaption and leave value_ a valid index or
 * -1.
 */
#include "engine/interface/controls/DropDown.h"

#include "engine/input/Keyboard.h"

namespace {

constexpr int OrderAbove = 10;  // of the list, over the canvas that holds the control

// Keeps what an item is made of, so that each copy of it knows its own.
struct DropDownItem final : Component, KeysHandler {
  Ref<Label> text;
  Ref<Image> image;

  void Focus() {
    EventSystem::Current()->Select(&node());
    if (auto* list = node().Above<ScrollView>()) list->Show(*node().Get<Box>());
  }
  void OnKeys(bool& taken) override {
    // Relies on each child of the content being an item. The place is clamped, so with five items
    // Down on the last asks for 5, gets 4 and stays where it is.
    auto items = node().parent()->children();
    int last = static_cast<int>(items.size()) - 1;
    for (auto [key, place] :
         {std::pair{Key::Up, node().index() - 1}, {Key::Down, node().index() + 1}, {Key::Home, 0}, {Key::End, last}}) {
      if (!Keyboard::Struck(key)) continue;
      Keyboard::Take(key);
      taken = true;
      return items[static_cast<size_t>(std::clamp(place, 0, last))]->Get<DropDownItem>()->Focus();
    }
    // Close gives the selection back to the control, and the key is left untaken, so Tab moves on
    // from the control and not from an item that is about to go.
    if (Keyboard::Struck(Key::Tab)) node().Above<DropDown>()->Close();  // and goes on from there
  }
};

// Lies under the list and catches what is not meant for it. Escape and the arrows are for the list before all others.
struct Blocker final : Visual, ClickHandler {
  static constexpr int Order = -500;
  Ref<DropDown> owner;
  Ref<Node> list;
  void OnPointerClick(PointerEvent&) override {
    if (owner) owner->Close();
  }
  void OnFrame() override {
    if (!owner) return;
    if (Keyboard::WentDown(Key::Escape)) {
      Keyboard::Take(Key::Escape);
      return owner->Close();
    }
    const Node* selected = EventSystem::Selected();
    // Once an item is selected it answers the arrows itself; this part only serves a list that was
    // opened with the pointer.
    if (!list || (selected && selected->IsBelow(*list))) return;
    const int way = Keyboard::Struck(Key::Down) - Keyboard::Struck(Key::Up);
    if (way == 0) return;
    Keyboard::Take(Key::Up);
    Keyboard::Take(Key::Down);
    const auto items = list->AllBelow<DropDownItem>(false);
    const int last = static_cast<int>(items.size()) - 1;
    // With nothing chosen, value -1 and Down give 0, the first item. There is at least one, as
    // Open refuses an empty list.
    items[static_cast<size_t>(std::clamp(owner->value() + way, 0, last))]->Focus();
  }
};

}  // namespace

void DropDown::OnEnable() {
  Control::OnEnable();
  if (pattern) pattern->SetActive(false);
  ShowCaption();
}

void DropDown::OnDisable() {
  // The blocker hangs under the root canvas, not under this node, so it would outlive the control
  // if it weren't closed here.
  Close();
  Control::OnDisable();
}

void DropDown::SetOptions(std::vector<Option> options) {
  options_ = std::move(options);
  SetQuietly(value_);
}

void DropDown::SetOptions(const std::vector<std::string>& texts) {
  std::vector<Option> options;
  for (const std::string& text : texts) options.push_back({text, nullptr});
  SetOptions(std::move(options));
}

void DropDown::Add(Option option) {
  options_.push_back(std::move(option));
  SetQuietly(value_);
}

void DropDown::SetQuietly(int value) {
  int count = static_cast<int>(options_.size());
  // Asking for 4 of three options gives 2, and -1 gives 0: new options after ShowNone choose the
  // first one again.
  value_ = count == 0 ? -1 : std::clamp(value, 0, count - 1);
  ShowCaption();
}

void DropDown::ShowNone(std::string_view words) {
  value_ = -1;
  // While there are options but none is chosen, ShowCaption leaves the caption alone, so the words
  // also survive a later call from OnEnable.
  ShowCaption();
  if (caption) caption->SetText(words);
}

void DropDown::SetValue(int value) {
  int before = value_;
  SetQuietly(value);
  // Compared after clamping: asking for 9 while the last option is chosen raises nothing.
  if (value_ != before) changed(value_);
}

void DropDown::ShowCaption() {
  const Option* option = value_ >= 0 ? &options_[static_cast<size_t>(value_)] : nullptr;
  if (caption && (option || options_.empty()))
    caption->SetText(option ? option->text : "");  // else it says why none is
  if (!captionImage) return;
  captionImage->SetSprite(option ? option->sprite : nullptr);
  captionImage->SetEnabled(option && option->sprite);
}

void DropDown::OnPointerClick(PointerEvent& event) {
  if (event.button == PointerEvent::Left) isOpen() ? Close() : Open();
}

void DropDown::OnKeys(bool& taken) {
  if (!Keyboard::Struck(Key::Up) && !Keyboard::Struck(Key::Down)) return;
  Keyboard::Take(Key::Up);
  Keyboard::Take(Key::Down);
  taken = true;
  Open();
}

void DropDown::Choose(int value) {
  // Closed first, so listeners of the change find the list gone and may open it again.
  Close();
  SetValue(value);
}

void DropDown::Open() {
  Canvas* above = Canvas::Of(node());
  if (!Usable() || isOpen() || !pattern || !above || options_.empty()) return;
  Toggle* sample = pattern->Below<Toggle>();
  if (!sample) return Log::Error("[DropDown] The template of " + node().name + " has no toggle for its items");
  // Put on the template before it is copied, so that the list's sample and each item made from it
  // carry these parts along.
  DropDownItem& parts = sample->node().Need<DropDownItem>();
  parts.text = itemText ? itemText : Ref<Label>(sample->node().Below<Label>());
  parts.image = itemImage;

  int order = above->order() + OrderAbove;
  Node& list = pattern->CopyHidden(pattern->parent());
  list_ = Ref<Node>(list);
  list.name = "Dropdown List";
  const bool isInRoom = above->Root().node().Get<RayTester>();  // where hands press it
  auto raise = [isInRoom](Node& node, int order) {
    Canvas& canvas = node.Need<Canvas>();
    canvas.SetOwnOrder(true);
    canvas.SetOrder(order);
    node.Need<PointerTester>();
    if (isInRoom) node.Need<RayTester>();
  };
  raise(list, order);

  Node& blocker = above->Root().node().AddChild("Blocker");
  blocker_ = Ref<Node>(blocker);
  blocker.Add<LayoutSize>().SetIgnored(true);
  blocker.Need<Box>().Fill();
  raise(blocker, order - 1);
  blocker.Add<Blocker>([&](Blocker& made) {
    made.owner = this;
    made.list = list;
  });

  // Filled while hidden and placed afterwards, because PlaceList needs the height that Fill gives
  // the content.
  Fill(list);
  list.SetActive(true);
  PlaceList(list);
  if (EventSystem::Selected() != &node()) return;  // opened with the pointer, which may go on
  auto items = list.AllBelow<DropDownItem>(false);
  items[static_cast<size_t>(std::max(value_, 0))]->Focus();
}

// Items stand below each other, from the top of the content.
void DropDown::Fill(Node& list) {
  Toggle& sample = *list.Below<Toggle>();
  Node& item = sample.node();
  Box& content = *item.parent()->Get<Box>();
  // What the template's content has over one item is kept as margin, half of it above. Content 48
  // and item 40 leave 8: three items start at 4, 44 and 84, and the content becomes 128 high.
  float height = item.Get<Box>()->height(), margin = std::max(content.height() - height, 0.0f);
  for (int i = 0; i < static_cast<int>(options_.size()); ++i) {
    const Option& option = options_[static_cast<size_t>(i)];
    Node& copy = item.CopyHidden(&content.node());
    copy.name = "Item " + std::to_string(i) + ": " + option.text;
    DropDownItem& parts = *copy.Get<DropDownItem>();
    if (parts.text) parts.text->SetText(option.text);
    if (parts.image) {
      parts.image->SetSprite(option.sprite);
      parts.image->SetEnabled(bool(option.sprite));
    }
    copy.Get<Box>()->Place(1, margin / 2 + static_cast<float>(i) * height, height);
    Toggle& toggle = *copy.Get<Toggle>();
    toggle.SetQuietly(i == value_);
    // Either way of flipping is a pick: a click on the chosen item turns its toggle off, which
    // still closes the list, and SetValue then finds no change.
    toggle.changed.Listen(Action<bool>(this, [this, i](bool) { Choose(i); }));
    copy.SetActive(true);
  }
  item.SetActive(false);
  // At once, because PlaceList and the arrow keys take child i for option i; a sample left in
  // front would shift them by one.
  DestroyNow(item);
  content.SetSize(1, margin + height * static_cast<float>(options_.size()));
}

// No higher than its options; above the control if there is no room below; and it begins at the chosen one.
void DropDown::PlaceList(Node& list) {
  Box& box = *list.Get<Box>();
  ScrollView* view = list.Get<ScrollView>();
  if (!view) view = list.Below<ScrollView>();
  Box* content = view ? view->content() : nullptr;
  if (content) {
    // The part of the list that isn't viewport. A list of 200 with a viewport of 180 and a content
    // of 100 shrinks to 120.
    float around = box.height() - view->viewport()->height();
    box.SetSize(1, std::min(box.height(), content->height() + around));
  }
  Box& all = *Canvas::Of(node())->Root().node().Get<Box>();
  Matrix4 toAll = all.node().world().Inverse();
  auto corners = box.Corners();
  if (toAll.Point(corners[0]).y < all.rect().y) {
    // Mirrored at the middle of the control.
    Box::Shape shape = box.shape();
    shape.anchorMin.y = 1 - shape.anchorMin.y;
    shape.anchorMax.y = 1 - shape.anchorMax.y;
    shape.pivot.y = 1 - shape.pivot.y;
    shape.position.y = -shape.position.y;
    Box::Shape below = box.shape();
    // If the mirrored list would stick out at the top, it goes back below, even though it has too
    // little room there.
    if (toAll.Point(box.SetShape(shape).Corners()[1]).y > all.rect().top()) box.SetShape(below);
  }
  Layout::Update();
  if (!content || value_ < 0) return;
  Box* chosen = content->node().children()[static_cast<size_t>(value_)]->Get<Box>();
  view->Show(*chosen);
}

void DropDown::Close() {
  Node* selected = EventSystem::Selected();
  // Done while list_ is still set, since the test needs it; otherwise the selection would stay on
  // an item that is destroyed.
  if (selected && *list_ && selected->IsBelow(**list_)) EventSystem::Current()->Select(&node());
  for (Ref<Node>* open : {&*list_, &*blocker_}) {
    if (!*open) continue;
    Node& node = **open;
    *open = nullptr;
    // The reference is already cleared here, so whatever runs while the node is switched off sees
    // the list as closed, and a nested Close doesn't treat this node twice.
    node.SetActive(false);
    Destroy(node);
  }
}

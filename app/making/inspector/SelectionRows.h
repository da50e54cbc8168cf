#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/state/EditTarget.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"

class DropDown;
class Slider;
class TextField;
class Toggle;

namespace Quelt::Creator {

// Controls on the page of a thing, for that thing and all that is selected with it. Each row says whether they differ,
// and changes all of them in one step of undo. Rows follow what others change, but never under a hand that holds them.
class SelectionRows {
 public:
  using Props = QueltElementProps;
  using Keys = CreatorUI::Keys;
  using State = Quelt::Editing::EditObjectState;
  struct Thing {
    Ref<RuntimeMadeObject> element;
    std::string text;  // its properties,
    Props props;       // and what they say, with what is still to be told
  };
  template <class T>
  struct Value {
    std::function<T(const Thing&)> read;
    std::function<void(const T&, bool paced)> write;  // to all
  };
  using Alike = std::function<bool(const RuntimeMadeObject&)>;

  // `alike`: which of the selected things go along with this one.
  void Begin(Node& page, RuntimeMadeObject& object, Alike alike);
  void Fill();

  Node& page() const { return *page_; }
  RuntimeMadeObject* object() const { return things_.empty() ? nullptr : things_[0].element.Get(); }
  const Thing& leading() const { return things_[0]; }
  const Props& props() const { return things_[0].props; }
  const std::vector<Thing>& things() const { return things_; }

  // ---- values
  template <class T>
  Value<T> Of(T Props::* field) {
    return {[field](const Thing& thing) { return thing.props.*field; },
            [this, field](const T& value, bool paced) {
              Change([&](const Thing&, Props& props) { props.*field = value; }, paced);
            }};
  }
  // A value that the list lacks shows as the first.
  Value<int> OneOf(std::string Props::* field, std::vector<std::string> values);
  // A value of `State`, which editing keeps beside the properties of a thing.
  template <class T>
  Value<T> Of(T (*read)(const State&), void (*write)(State&, T)) {
    return {[read](const Thing& thing) { return read(StateOf(thing)); },
            [this, write](const T& value, bool) { Edit([&](State& state) { write(state, value); }); }};
  }
  std::function<void(RuntimeMadeObject&)> changing;  // hears of each thing before it is changed
  void Change(const std::function<void(const Thing&, Props&)>& change, bool paced = false);
  void Edit(const std::function<void(State&)>& change);

  // ---- rows. Each stands on the page, or on `parent` where that is given.
  Node& Slide(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value,
              std::string_view tipKey = {});
  // For lengths and sizes, which are mostly small.
  Node& SlideFine(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value);
  Toggle& Turn(std::string_view key, Value<bool> value, std::string_view hintKey = {}, std::string_view tipKey = {});
  Node& Choose(std::string_view key, const Keys& options, Value<int> value, std::string_view tipKey = {});
  Node& Paint(std::string_view key, Value<Color> value);
  TextField& Write(std::string_view key, int longest, Value<std::string> value);
  TextField& Number(Node& parent, Value<float> value, std::string_view format = "0.###", float width = -1);

  // Says how many of the selected things a page changes.
  static ::Label& AddMany(Node& page);
  static void SayMany(::Label& note, size_t changes, size_t selected);

  void OnFill(std::function<void()> fill) { fills_.push_back(std::move(fill)); }
  void Only(Node& row, std::function<bool()> shown);  // while that holds
  template <class T>
  bool Differ(const Value<T>& value) const {
    return std::ranges::any_of(things_, [&](const Thing& thing) {
      return &thing != &things_[0] && thing.element && !(value.read(thing) == value.read(things_[0]));
    });
  }

 private:
  static const State& StateOf(const Thing& thing);
  void Gather();
  void Note();

  std::vector<Thing> things_;  // the one whose page it is comes first
  std::vector<Ref<Quelt::Editing::IEditTarget>> selected_;
  Alike alike_;
  Ref<Node> page_;
  Ref<::Label> note_;
  std::vector<std::function<void()>> fills_;
  bool filling_ = false;
};

}  // namespace Quelt::Creator

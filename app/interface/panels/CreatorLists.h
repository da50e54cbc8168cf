#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

// Controls with which one chooses among things that people have named.
class CreatorLists {
 public:
  struct Option {
    std::string id, words;
  };
  using Options = std::function<std::vector<Option>()>;
  // Asks for its options again when it opens, and once documents were read that it may offer.
  static DropDown& Dropdown(Node& parent, Options options, std::string chosen, const Action<const std::string&>& picked,
                            float width = -1);
  // One of some values, such as seconds; `say` gives what people read of one. A stored number that isn't offered, as a
  // lesson may have brought it, shows all the same until another one is chosen.
  template <class List, class T, class Say>
  static DropDown& Values(Node& row, const List& offered, const T& now, Say say, const Action<const T&>& picked,
                          float width = -1) {
    std::vector<std::string> words;
    for (const auto& value : offered) words.push_back(say(value));
    const int place = PlaceIn(offered, now, -1);
    const auto pick = [offered, picked](int at) {
      picked(T(offered[static_cast<size_t>(at)]));  // a copy: the page may be built anew meanwhile
    };
    DropDown& list = CreatorUI::Dropdown(row, words, place, Action<int>(pick), width);
    if constexpr (std::is_arithmetic_v<T>) {
      if (place < 0) list.ShowNone(say(now));
    }
    return list;
  }
  // One of several in a grid, lit while it is chosen.
  static QueltButton& Chip(Node& grid, const Option& option, bool chosen, const Action<>& press = {});
  // A switch beside plain words, such as somebody's name.
  static Toggle& SwitchRow(Node& parent, std::string_view words, bool on, const Action<bool>& changed);

  // Rises whenever somebody's documents of a kind (quizzes, items...) were read, or are others than before. They come
  // from the backend after a page was built that offers them.
  static inline PerRun<int> documentsRead{0};

  // Where a value stands among choices; the first place, unless another is named, where it doesn't.
  template <class List, class T>
  static int PlaceIn(const List& list, const T& value, int otherwise = 0) {
    const auto found = std::ranges::find(list, value);
    return found == std::ranges::end(list) ? otherwise : static_cast<int>(found - std::ranges::begin(list));
  }
};

}  // namespace Quelt::Creator

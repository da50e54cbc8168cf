#pragma once
#include <algorithm>
#include <string_view>
#include <vector>

// A list to which features add entries by name (`name` or `id`). It keeps their order; a second entry of the same name
// replaces the first: `PerRun<NamedList<Tool>> tools;` `tools->Put(std::move(tool));`
template <class T>
class NamedList : public std::vector<T> {
 public:
  T* Find(std::string_view name) [[clang::lifetimebound]] {
    const auto found = std::ranges::find_if(*this, [&](const T& one) { return NameOf(one) == name; });
    return found == this->end() ? nullptr : &*found;
  }
  void Put(T item) {
    if (T* same = Find(NameOf(item))) {
      *same = std::move(item);
    } else {
      this->push_back(std::move(item));
    }
  }

 private:
  static std::string_view NameOf(const T& item [[clang::lifetimebound]]) {
    if constexpr (requires { item.name; }) {
      return item.name;
    } else {
      return item.id;
    }
  }
};

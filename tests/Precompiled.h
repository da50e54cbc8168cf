// The headers that nearly every test reads, compiled once.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <coroutine>
#include <cstdint>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

// Made here once, in place of in each source that copies or moves a document.
inline void PrecompileDocuments() {
  using Tree = nlohmann::ordered_json;
  std::optional<Tree> one(Tree::object());
  std::optional<Tree> other = one;
  other = std::move(one);
  std::vector<Tree> several(2, *other);
  several.push_back(*other);
  Tree list = several, text = "text", words = std::string("words"), number = 1, half = 0.5, flag = true;
  list["name"] = std::move(text);
  one = list;
}

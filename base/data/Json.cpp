/*
 * Turns text into a tree, turns trees into text, and reads single values leniently out of trees.
 * The reader goes down through the text once, with one position that its methods share and move
 * forward. The first failure is kept and stops the loops, so methods may return makeshift values
 * after it: Read throws the tree away whenever there is a reason. The functions that look up a
 * member by name find it with PartOf and convert it with the matching As function, and a null
 * there leads to the fallback.
 */
#include "base/data/Json.h"

#include "base/Numbers.h"
#include "base/Text.h"

namespace {

constexpr size_t MostBytes = 64 << 20, MostValues = 8 << 20;
constexpr int MostDepth = 1000;

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text), at_(text.data()), end_(at_ + text.size()) {}

  Reading<Json> Read() {
    if (text_.starts_with("\xEF\xBB\xBF")) at_ += 3;
    Json tree;
    Space();
    if (at_ == end_) Fail("there is nothing");
    if (why_.empty()) tree = Value();
    Space();
    if (why_.empty() && at_ != end_) Fail("more follows the end");
    // The byte is where reading stopped, counted from the start of the text that the reader was
    // given, with a byte order mark included.
    if (!why_.empty()) return Reading<Json>::Failed(why_ + " (byte " + std::to_string(at_ - text_.data()) + ")");
    return tree;
  }

 private:
  bool Fail(const char* why) {
    // Later failures mostly follow from the first, so its reason stays.
    if (why_.empty()) why_ = why;
    return false;
  }
  bool Good() const { return why_.empty(); }
  void Space() {
    while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
  }
  bool Take(char letter) {
    if (at_ == end_ || *at_ != letter) return false;
    ++at_;
    return true;
  }
  bool Word(std::string_view word) {
    if (static_cast<size_t>(end_ - at_) < word.size() || std::memcmp(at_, word.data(), word.size()) != 0) return false;
    at_ += word.size();
    return true;
  }

  Json Value() {
    // Each value counts, nested ones too, which bounds the memory that a small text of many tiny
    // values can take.
    if (++count_ > MostValues) Fail("there are too many values");
    if (at_ == end_) Fail("it ends too early");
    if (!Good()) return nullptr;
    switch (*at_) {
      case '{': return Nested(&Reader::Object);
      case '[': return Nested(&Reader::Array);
      case '"': return String();
      case 't':
        if (Word("true")) return true;
        break;
      case 'f':
        if (Word("false")) return false;
        break;
      case 'n':
        if (Word("null")) return nullptr;
        break;
      default: return Number();
    }
    Fail("this is no value");
    return nullptr;
  }

  Json Nested(Json (Reader::*read)()) {
    ++at_;
    // Checked before going deeper, since each level takes a part of the call stack: 1000 open
    // brackets pass, the next one fails.
    if (++depth_ > MostDepth) Fail("it is nested too deeply");
    Json value = Good() ? (this->*read)() : Json();
    --depth_;
    return value;
  }

  // Calls item for each, with what separates and ends them taken care of.
  template <class F>
  void Items(char end, F item) {
    Space();
    if (Take(end)) return;
    // After a comma there must be another item: in [1,] the bracket reaches Value, which fails.
    do {
      Space();
      item();
      Space();
    } while (Good() && Take(','));
    if (Good() && !Take(end)) Fail("a comma or an end is missing");
  }

  // Items wait on one stack that all lists share, so that each list takes its memory once.
  Json Array() {
    // An index and not an iterator, because inner lists push onto the same stack and may move it.
    // In [1,[2,3]] the inner list begins at 1, takes 2 and 3 away and shrinks the stack to 1 again
    // before it is pushed there itself.
    size_t begin = items_.size();
    Items(']', [&] {
      Json value = Value();
      items_.push_back(std::move(value));
    });
    Json result = Json::array();
    auto first = items_.begin() + static_cast<ptrdiff_t>(begin);
    result.get_ref<Json::array_t&>().assign(std::move_iterator(first), std::move_iterator(items_.end()));
    items_.resize(begin);
    return result;
  }

  Json Object() {
    size_t begin = members_.size();
    Items('}', [&] {
      if (at_ == end_ || *at_ != '"') {
        Fail("a name is missing");
        return;
      }
      // If the name or colon is wrong, Value returns a null at once, and the member is dropped
      // with the whole tree.
      std::string name = String();
      Space();
      if (!Take(':')) Fail("a colon is missing");
      Space();
      Json value = Value();
      members_.emplace_back(std::move(name), std::move(value));
    });
    Json result = Json::object();
    auto& object = result.get_ref<Json::object_t&>();
    size_t count = members_.size() - begin;
    object.reserve(count);
    std::unordered_map<std::string_view, size_t> places;  // for large ones: each looks through all before it
    for (size_t i = begin; i < members_.size(); ++i) {
      auto& [name, value] = members_[i];
      if (count <= 16) {
        object[name] = std::move(value);
      } else if (auto [place, fresh] = places.try_emplace(name, object.size()); fresh) {
        // The name is copied, as the keys of places are views into the one in members_. A repeated
        // name keeps its first position and takes the last value: {"a":1,"b":2,"a":3} becomes a =
        // 3, b = 2.
        AddMember(object, name) = std::move(value);
      } else {
        object.begin()[static_cast<ptrdiff_t>(place->second)].second = std::move(value);
      }
    }
    members_.resize(begin);
    return result;
  }

  std::string String() {
    ++at_;
    std::string result;
    for (;;) {
      // Runs without a quote or backslash are appended in one go.
      const char* begin = at_;
      while (at_ != end_ && *at_ != '"' && *at_ != '\\') ++at_;
      result.append(begin, at_);
      if (at_ == end_) {
        Fail("a text doesn't end");
        return result;
      }
      if (*at_++ == '"') return result;
      if (!Escape(result)) return result;
    }
  }

  bool Escape(std::string& result) {
    if (at_ == end_) return Fail("a text doesn't end");
    char letter = *at_++;
    // Both texts run in parallel: the sign at a position in the first stands for the one at the
    // same position in the second.
    constexpr std::string_view from = "\"\\/bfnrt", to = "\"\\/\b\f\n\r\t";
    if (size_t found = from.find(letter); found != from.npos) {
      result += to[found];
      return true;
    }
    char32_t unit, second;
    if (letter != 'u' || !Hex(unit)) return Fail("an escape is wrong");
    if (unit >= 0xD800 && unit < 0xDC00) {
      const char* after = at_;  // half a pair alone becomes a replacement, and what follows stands for itself
      if (Word("\\u") && Hex(second) && second >= 0xDC00 && second < 0xE000) {
        // Each half gives ten bits: D83D and DE00 make 0x10000 + 0xF600 = U+1F600.
        unit = 0x10000 + ((unit & 0x3FF) << 10 | (second & 0x3FF));
      } else {
        at_ = after;
      }
    }
    Text::Add(result, unit);
    return true;
  }

  bool Hex(char32_t& unit) {
    if (end_ - at_ < 4) return false;
    uint32_t value = 0;
    // All four signs must be digits; from_chars stops early at any other. The position moves only
    // on success.
    if (std::from_chars(at_, at_ + 4, value, 16).ptr != at_ + 4) return false;
    at_ += 4;
    unit = value;
    return true;
  }

  Json Number() {
    const char* begin = at_;
    auto digits = [&] {
      const char* first = at_;
      while (at_ != end_ && *at_ >= '0' && *at_ <= '9') ++at_;
      return at_ != first;
    };
    Take('-');
    bool right = digits(), whole = true;
    if (Take('.')) {
      whole = false;
      right &= digits();
    }
    if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
      ++at_;
      if (!Take('-')) Take('+');
      whole = false;
      right &= digits();
    }
    if (!right) {
      Fail("this is no value");
      return nullptr;
    }
    // Whole numbers stay exact as long as 64 bits hold them: 9223372036854775808 is one too large
    // for the signed type and becomes unsigned, while 18446744073709551616 ends up as a double.
    if (int64_t value; whole && std::from_chars(begin, at_, value).ec == std::errc()) return value;
    if (uint64_t value; whole && *begin != '-' && std::from_chars(begin, at_, value).ec == std::errc()) return value;
    std::optional<double> value = Numbers::ParseDouble({begin, at_});
    if (!value) Fail("a number is too large");
    return value.value_or(0);
  }

  std::string_view text_;
  const char *at_, *end_;
  int depth_ = 0;
  size_t count_ = 0;
  std::string why_;
  std::vector<Json> items_;
  std::vector<std::pair<std::string, Json>> members_;
};

}  // namespace

Reading<Json> ReadJson(std::string_view text) {
  // Checked first, so that a text that is too large is neither examined nor repaired.
  if (text.size() > MostBytes) return Reading<Json>::Failed("it is larger than 64 MB");
  if (Text::IsValid(text)) return Reader(text).Read();
  // The reader only has a view, so the repaired text must live until Read returns; the tree has
  // its own copies.
  std::string repaired = Text::Repaired(std::string(text));
  return Reader(repaired).Read();
}

std::string WriteJson(const Json& tree, bool indented) {
  // With the replace handler, wrong UTF-8 in a text becomes a replacement character; by default
  // dump would throw.
  return tree.dump(indented ? 2 : -1, ' ', false, Json::error_handler_t::replace);
}

Json& AddMember(Json::object_t& object, std::string name) {
  // Goes past the ordered map to the vector beneath it, whose emplace_back doesn't search. The
  // reference holds until the next member is added.
  return static_cast<Json::object_t::Container&>(object).emplace_back(std::move(name), Json()).second;
}

const Json& PartOf(const Json& tree, std::string_view key) {
  static const Json none;
  if (tree.is_object()) {
    for (const auto& [name, value] : tree.get_ref<const Json::object_t&>()) {
      if (name == key) return value;
    }
  }
  return none;
}

std::string TextOf(const Json& tree, std::string_view key, std::string_view fallback) {
  return AsText(PartOf(tree, key)).value_or(std::string(fallback));
}
float NumberOf(const Json& tree, std::string_view key, float fallback) {
  return static_cast<float>(AsNumber(PartOf(tree, key)).value_or(fallback));
}
int IntOf(const Json& tree, std::string_view key, int fallback) {
  std::optional<int64_t> value = AsWhole(PartOf(tree, key));
  // A number outside the range of int gives the fallback and isn't clamped: 3000000000 would turn
  // into -1294967296, which differs.
  return value && *value == static_cast<int>(*value) ? static_cast<int>(*value) : fallback;
}
bool FlagOf(const Json& tree, std::string_view key, bool fallback) {
  return AsFlag(PartOf(tree, key)).value_or(fallback);
}

std::optional<std::string> AsText(const Json& value) {
  if (value.is_string()) return value.get_ref<const std::string&>();
  if (value.is_boolean()) return value.get<bool>() ? "true" : "false";
  if (value.is_number_float()) return Numbers::Shortest(value.get<double>());
  if (value.is_number()) return value.dump();
  return std::nullopt;
}

std::optional<double> AsNumber(const Json& value) {
  if (value.is_number()) return value.get<double>();
  if (!value.is_string()) return std::nullopt;
  const auto& text = value.get_ref<const std::string&>();
  // JSON has no such numbers, so they arrive as texts.
  if (text == "NaN") return NAN;
  if (text == "Infinity" || text == "-Infinity") return text[0] == '-' ? -INFINITY : INFINITY;
  return Numbers::ParseDouble(text);
}

std::optional<int64_t> AsWhole(const Json& value) {
  // Must come first: unsigned numbers count as integers too, and would turn negative below.
  if (value.is_number_unsigned() && value.get<uint64_t>() > INT64_MAX) return std::nullopt;
  if (value.is_number_integer()) return value.get<int64_t>();
  if (value.is_string()) return Numbers::ParseLong(value.get_ref<const std::string&>());
  if (!value.is_number()) return std::nullopt;
  double rounded = Numbers::Round(value.get<double>());
  // Written with a negation so that NaN fails as well. 9e18 lies below the largest int64_t, about
  // 9.22e18, so the cast fits.
  if (!(std::abs(rounded) < 9e18)) return std::nullopt;
  return static_cast<int64_t>(rounded);
}

std::optional<bool> AsFlag(const Json& value) {
  if (value.is_boolean()) return value.get<bool>();
  if (value.is_number()) return value.get<double>() != 0;
  if (!value.is_string()) return std::nullopt;
  std::string text = Text::Trim(value.get_ref<const std::string&>());
  if (Text::EqualIgnoringCase(text, "true")) return true;
  return Text::EqualIgnoringCase(text, "false") ? std::optional(false) : std::nullopt;
}

Json FromFloat(float value) {
  // As a number, dump would write it as null.
  if (!std::isfinite(value)) return Numbers::Shortest(value);
  char room[32];
  double written = 0;
  // Prints the fewest digits that identify the float and reads them as a double; widening it
  // directly would bring its rounding error into view.
  std::from_chars(room, std::to_chars(room, room + sizeof room, value).ptr, written);
  return written;
}

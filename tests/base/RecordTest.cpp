/*
 * Checks that structs which list their members with FIELDS can be written as JSON and read back.
 * Badge gathers the cases that differ: an inherited record, a renamed field, a field with its own
 * converter, nested records and defaults that disagree with those of the nested type. The tests
 * write it, read it from untidy input, vary the rules for nulls and compare the exact reasons
 * given for failures.
 */
#include <gtest/gtest.h>

#include "base/data/Record.h"

namespace {

// Anything but an object reads as empty.
template <class T>
struct Lenient {
  // Clearing the value first means that input of another kind leaves it empty and still succeeds;
  // only a real object goes on to the usual reader, which may fail.
  static bool Read(T& value, const Json& from, JsonRules& rules) {
    value = {};
    return !from.is_object() || KindOf<T>().read(&value, from, rules);
  }
  static void Write(const T& value, Json& to, JsonRules& rules) { KindOf<T>().write(&value, to, rules); }
};

struct Colour {
  int rgb = 0;
  struct JsonConverter {
    static bool Read(Colour& colour, const Json& from, JsonRules& rules) {
      // Anything that has no text becomes "", which then fails the length check and so gives the
      // same reason as a text of the wrong length.
      std::string text = AsText(from).value_or("");
      if (text.size() != 7) return rules.Fail(": not a colour");
      colour.rgb = std::stoi(text.substr(1), nullptr, 16);
      return true;
    }
    static void Write(const Colour& colour, Json& to, JsonRules&) { to = "#" + std::to_string(colour.rgb); }
  };
};

enum class Sort { Plain, Gold };

struct Level {
  // This default differs from those Badge sets for its own levels, so the tests can tell which of
  // them survived.
  float from = 0.5f;
  std::vector<Level> inner;
  FIELDS(from, inner)
};

struct Header {
  std::string id;
  FIELDS(id)
};

struct Badge : Header {
  int points = 5;
  bool open = true;
  std::optional<std::string> note;
  std::vector<Level> levels{Level{1, {}}};
  ByName<float> seconds;
  std::map<int, std::string> names;
  Level best{3, {}};
  Sort sort = Sort::Gold;
  Json extra;
  Colour colour;
  // Left out of FIELDS, so it is neither written nor read and stays 7.
  double unlisted = 7;
  FIELDS(Inherited<Header>(this), points, open, Named("n", note), levels, Via<Lenient<ByName<float>>>(seconds), names,
         best, sort, extra, colour)
};

}  // namespace

TEST(Record, WritesItsFieldsInOrder) {
  Badge badge;
  badge.id = "a\"é";
  // "z" goes in before "a" and must come out first: ByName keeps the order of insertion.
  badge.seconds["z"] = 0.1f;
  badge.seconds["a"] = 2;
  badge.names[3] = "three";
  EXPECT_EQ(Record::Write(badge),
            R"({"id":"a\"é","points":5,"open":true,"n":null,"levels":[{"from":1.0,"inner":[]}],)"
            R"("seconds":{"z":0.1,"a":2.0},"names":{"3":"three"},"best":{"from":3.0,"inner":[]},"sort":1,)"
            R"("extra":null,"colour":"#0"})");
  // 16777216 is 2^24; a whole float still gets its ".0" and no exponent.
  EXPECT_EQ(Record::Write(Level{16777216, {}}, Record::Documents, true),
            "{\n  \"from\": 16777216.0,\n  \"inner\": []\n}");
  std::string brief = Record::Write(badge, Record::Blocks);
  EXPECT_EQ(brief.find("null"), brief.npos);
  // The inherited id counts as index 0, so note, under its written name, is at 3.
  EXPECT_EQ(Record::Names<Badge>()[3], "n");
}

TEST(Record, ReadsWhatItKnowsAndKeepsDefaults) {
  // Names match whatever their case, and the later of two wins: POINTS sets 7, then points sets 8
  // from a text.
  auto badge =
      Record::Read<Badge>(R"({"POINTS":7,"points":"8","Id":"x","strange":[{}],"best":{"inner":[{},{"from":"2.5"}]},
    "levels":null,"seconds":[1,2],"names":[],"extra":{"b":1,"a":[null]},"colour":"#00000F","open":1,"sort":0})");
  ASSERT_TRUE(badge) << badge.why;
  EXPECT_EQ(badge->points, 8);
  EXPECT_EQ(badge->id, "x");
  EXPECT_EQ(badge->best.from, 3) << "what the outer record set as default";
  ASSERT_EQ(badge->best.inner.size(), 2u);
  EXPECT_EQ(badge->best.inner[0].from, 0.5f);
  EXPECT_EQ(badge->best.inner[1].from, 2.5f);
  EXPECT_TRUE(badge->levels.empty() && badge->seconds.empty() && badge->names.empty());
  EXPECT_EQ(WriteJson(badge->extra), R"({"b":1,"a":[null]})");
  EXPECT_EQ(badge->colour.rgb, 15);
  EXPECT_EQ(badge->sort, Sort::Plain);
  EXPECT_EQ(badge->unlisted, 7);
  EXPECT_EQ(Record::Read<Badge>("[]")->points, 5);
  // A list in place of the record gives a fresh Level with 0.5, not the 3 that Badge sets.
  EXPECT_EQ(Record::Read<Badge>(R"({"best":[]})")->best.from, 0.5f);
  EXPECT_EQ(Record::Read<std::vector<int>>("[1,2.0]")->at(1), 2);
}

TEST(Record, TreatsNullsByTheRules) {
  const char* text = R"({"id":null,"points":null})";
  EXPECT_FALSE(Record::Read<Badge>(text));
  EXPECT_EQ(Record::Read<Badge>(text, Record::Blocks)->points, 5);
  // The later null clears the text read before it.
  EXPECT_EQ(Record::Read<Badge>(R"({"n":"x","n":null})")->note, std::nullopt);
}

TEST(Record, SaysWhyItIsUnreadable) {
  struct Case {
    const char *text, *why;
  };
  // The reason begins with the path to the value, list positions included. In the last row, byte 8
  // is the closing brace, counted from 0.
  for (const Case& c : std::initializer_list<Case>{
           {R"({"points":"many"})", R"(points: "many" where a whole number is meant)"},
           {R"({"points":3000000000})", "points: 3000000000 where a smaller number is meant"},
           {R"({"levels":[{},{"inner":[{"from":true}]}]})", "levels[1].inner[0].from: true where a number is meant"},
           {R"({"names":{"x":"y"}})", R"(names: "x" can't be a key)"},
           {R"({"best":[1]})", "best: a list where a record is meant"},
           {R"({"colour":1})", "colour: not a colour"},
           {"5", "5 where a record is meant"},
           {R"({"id":1,})", "a name is missing (byte 8)"}}) {
    EXPECT_EQ(Record::Read<Badge>(c.text).why, c.why);
  }
}

#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/Math.h"

// Text with its tags read: what is left to write, and how each stretch of it looks.
//   <b> <i> <s> <u> <u color=#34D399> <color=#RRGGBB> <#RRGGBB> <alpha=#99> <size=12> <size=85%> <mark=#FFD54A88>
//   <link="id"> <sup> <sub> <indent=4%> <nobr> <noparse> <br>
// Tags may be written in any letter case. What is no known tag stays text; what is never closed holds to the end.
struct Markup {
  struct Look {
    bool bold = false, italic = false, underlined = false, struck = false, unbroken = false;
    Color color, ruleColor, mark{0, 0, 0, 0};  // the rule's is the underline's
    bool inked = false, ruleInked = false;     // whether a tag has chosen them
    float size = 0;                            // in units
    float rise = 0;                            // of the baseline, in units
    float indent = 0;                          // of the lines that begin here; below 0 a share of the width
    int link = -1;                             // in links
    bool operator==(const Look&) const = default;
  };
  struct Stretch {
    uint32_t from;  // the byte where it begins; it lasts until the next one
    Look look;
  };

  std::string text;                // valid UTF-8, without tags, with line feeds as its only line breaks
  std::vector<Stretch> stretches;  // at least one
  std::vector<std::string> links;

  void Read(std::string_view source, const Look& first, bool tags, bool upperCase);
  size_t IndexAt(size_t byte) const;  // of the stretch that holds it
};

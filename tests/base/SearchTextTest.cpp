/*
 * Checks that texts which look alike to a reader get the same search key, however their characters
 * are encoded.
 */
#include <gtest/gtest.h>

#include "base/words/SearchText.h"

TEST(SearchText, ReadsAlikeHoweverItIsWritten) {
  // Ligatures, shaped letters, direction marks, soft hyphens, case and runs of white space must
  // all stop mattering.
  for (auto [text, words] : {std::pair("Leave  by\r\n the gate. ", "leave by the gate."),
                             {"\uFB01nd the o\uFB03ce", "find the office"},
                             {"\uFEB3\uFEFC\uFEE1", "\u0633\u0644\u0627\u0645"},  // as a PDF has it: shaped letters
                             {"\u200F\u0633\u0644\u0627\u0645\u200E", "\u0633\u0644\u0627\u0645"},
                             {"E\u0301TE\u0301", "\u00E9t\u00E9"},
                             {"re\u00ADpeat", "repeat"},
                             {" \n", ""}})
    EXPECT_EQ(SearchText::Key(text), words);
}

/*
 * Grades questions of several parts by their number of hits, and seeds their random order from the
 * item's id.
 */
#include "app/activity/questions/AnswerParts.h"

#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/data/Hash.h"

namespace Quelt::Creator {

QuizGrade AnswerParts::Grade(size_t hits, size_t all) {
  const float share = all ? static_cast<float>(hits) / static_cast<float>(all) : 0;
  // Hits may not exceed the total, as both are unsigned; 3 of 4 gives a share of 0.75 and one part
  // missing.
  return {hits == all, share, static_cast<int>(all - hits)};
}

Random AnswerParts::By(const QuizItem& item, std::string_view of) {
  return Random(Hash::OfText(item.id + "/" + std::string(of)));
}

void AnswerParts::SetNote(Label& label, std::string_view words, std::string_view note, const Color& colour) {
  label.SetTags(true).SetText(UI::QueltChatWords::Plain(words) + "\n<size=82%><color=" + UI::QueltTheme::ToHex(colour) +
                              ">" + UI::QueltChatWords::Plain(note) + "</color></size>");
}

}  // namespace Quelt::Creator

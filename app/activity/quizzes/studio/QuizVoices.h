#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

class QuizStudio;
class VoiceHost;

// Records what is said in a quiz. A question's own voice has its id for a place; "q3/choices/b" is that of an answer.
namespace QuizVoices {
Own<VoiceHost> HostFor(QuizStudio& studio);
QuizStudio* StudioOf(const QuizEditContext& context);  // in which it is written; none outside of one
std::string Place(const std::string& question, const std::string& key, const QuizWord& word);
std::string TextOf(const QuizStudio& studio, const std::string& place, const std::string& language);
}  // namespace QuizVoices

}  // namespace Quelt::Creator

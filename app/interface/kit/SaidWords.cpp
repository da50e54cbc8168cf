/*
 * Turns finished text back into the keys and arguments it came from, so that it can be said again
 * in another language. Remember writes answers into a ring of 256; the constructor cuts a text
 * into parts by looking them up there, and Now joins the parts again from their keys. SaidLabel
 * holds such parts for one label and renews it when the language changes while it is enabled.
 */
#include "app/interface/kit/SaidWords.h"

#include <algorithm>
#include <array>

#include "base/PerRun.h"

namespace Quelt::UI {

namespace {

struct Answer {
  std::string text, key;
  QueltLoc::Arguments arguments;
};

struct Memory {
  std::array<Answer, 256> answers;
  size_t next = 0;
};
PerRun<Memory> memory;

// The latest answer that this text begins with, followed by nothing, a new line or a new sentence. A longer one counts
// more: a text may begin like another.
const Answer* BeginningOf(std::string_view text) {
  constexpr std::string_view EndsSentence = ".?!:";
  const Answer* found = nullptr;
  for (size_t i = 1; i <= memory->answers.size(); ++i) {
    // Goes from the newest answer to the oldest: with next at 3, i = 1 gives 2 and i = 256 gives
    // 3. Of equal texts the newest wins.
    const Answer& answer = memory->answers[(memory->next + memory->answers.size() - i) % memory->answers.size()];
    const std::string& said = answer.text;
    if (said.empty() || (found && said.size() <= found->text.size()) || !text.starts_with(said)) continue;
    const char after = said.size() < text.size() ? text[said.size()] : '\n';
    if (after == '\n' || (after == ' ' && EndsSentence.find(said.back()) != std::string_view::npos)) found = &answer;
  }
  return found;
}

}  // namespace

void SaidWords::Remember(const std::string& text, std::string_view key, const QueltLoc::Arguments& arguments) {
  if (text.empty()) return;
  Answer& answer = memory->answers[memory->next];
  memory->next = (memory->next + 1) % memory->answers.size();
  answer.text = text;
  answer.key = key;
  answer.arguments = arguments;
}

SaidWords::SaidWords(std::string_view text) {
  while (!text.empty()) {
    const Answer* answer = BeginningOf(text);
    // What nobody has said goes on to the next line.
    const size_t size = answer ? answer->text.size() : std::min(text.find('\n'), text.size());
    Part part{.text = std::string(text.substr(0, size))};
    if (answer) {
      part.key = answer->key;
      for (const Numbers::Filling& one : answer->arguments) {
        const std::string words = one.Text("", {}).value_or("");
        // An argument that is itself a whole answer becomes words of its own, so it follows the
        // language too.
        if (const Answer* said = BeginningOf(words); said && said->text == words)
          part.arguments.emplace_back(SaidWords(words));
        else
          part.arguments.emplace_back(one);
      }
    }
    text.remove_prefix(size);
    parts_.push_back(std::move(part));
    const size_t space = std::min(text.find_first_not_of(" \n"), text.size());
    // Gaps are parts too, as Now adds nothing between parts. If the text starts with a new line,
    // the part before is empty and only this step moves the loop on.
    if (space > 0) parts_.push_back({.text = std::string(text.substr(0, space))});
    text.remove_prefix(space);
  }
}

std::string SaidWords::Now() const {
  std::string words;
  for (const Part& part : parts_) {
    QueltLoc::Arguments arguments;
    for (const auto& one : part.arguments) {
      const auto* said = std::get_if<SaidWords>(&one);
      arguments.push_back(said ? Numbers::Filling(said->Now()) : std::get<Numbers::Filling>(one));
    }
    words += part.key.empty() ? part.text : QueltLoc::Get(part.key, arguments);
  }
  return words;
}

void SaidLabel::Say(Label& label, std::string_view text) {
  label.node().Need<SaidLabel>().words_ = SaidWords(text);
  label.SetText(text);
}

void SaidLabel::OnEnable() { QueltLoc::Changed().Listen(this, &SaidLabel::SayAgain); }
void SaidLabel::OnDisable() { QueltLoc::Changed().Stop(this, &SaidLabel::SayAgain); }
// Starts from the stored parts, as the ring may have dropped their answers by now.
void SaidLabel::SayAgain() { node().Get<Label>()->SetText(words_.Now()); }

}  // namespace Quelt::UI

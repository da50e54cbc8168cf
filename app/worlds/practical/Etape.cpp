/*
 * Turns the texts of a protocol step into lists and amounts, and compares a step that was done
 * with the one asked for. setUpNom has to run before SetUpLiquide, which files the amounts under
 * the new names.
 */
#include "app/worlds/practical/Etape.h"

#include <algorithm>

#include "base/Numbers.h"
#include "base/Text.h"

namespace infoTp {

namespace {

std::vector<std::string> Names(std::string_view text) {
  return Text::Split(Text::Replace(Text::Replace(text, "\n", ""), "\r", ""), "/");
}

// Order and repeats don't matter, and an empty `some` is always held.
bool Holds(const std::vector<std::string>& all, const std::vector<std::string>& some) {
  return std::ranges::all_of(some, [&](const std::string& one) { return std::ranges::find(all, one) != all.end(); });
}

// Turns "1,5" into 1.5; text that is no number gives none.
std::optional<float> Read(std::string_view text) {
  return Numbers::ParseFloat(Text::Replace(Text::Trim(text), ",", "."));
}

}  // namespace

float Number(std::string_view text, float otherwise) { return Read(text).value_or(otherwise); }

void Etape::setUpNom(std::string_view nomDep, std::string_view nomNou, std::string_view nomArr) {
  nomDepart = Names(nomDep);
  nomNouveau = Names(nomNou);
  nomArrive = nomArr.empty() ? std::vector<std::string>() : Names(nomArr);
  correspondance.clear();
  for (size_t i = 0; i < std::min(nomDepart.size(), nomNouveau.size()); ++i)
    correspondance.emplace(nomDepart[i], nomNouveau[i]);  // the first one counts
}

// "A/B" with "50/20" gives A 50 and B 20; with "50" alone, B gets no entry. A single text that is
// no number, or is -1, leaves the earlier amounts.
void Etape::SetUpLiquide(std::string_view liquide) {
  constexpr float AsBefore = -1;
  if (liquide.find('/') == std::string_view::npos && Number(liquide, AsBefore) == AsBefore) return;
  const std::vector<std::string> amounts = Names(liquide);
  correspondanceliquide.clear();
  for (size_t i = 0; i < std::min(nomNouveau.size(), amounts.size()); ++i)
    correspondanceliquide.emplace(nomNouveau[i], Number(amounts[i]));
}

bool Etape::EqualsNom(const Etape& other) const {
  if (nomDepart.size() != other.nomDepart.size() && nomArrive.size() != other.nomArrive.size()) return false;
  return Holds(nomDepart, other.nomDepart) && Holds(nomArrive, other.nomArrive);
}

// Numbers must match exactly, without tolerance. Names are one-sided: this step may list more than
// the other.
bool Etape::Equals(const Etape& other) const {
  return type_etape == other.type_etape && temperature == other.temperature && temps == other.temps &&
         tour_minute == other.tour_minute && quantiter == other.quantiter && programme == other.programme &&
         EqualsNom(other);
}

}  // namespace infoTp

#pragma once
#include "app/activity/players/SetupWindow.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/making/panels/TypeOver.h"

namespace Quelt::Creator {

// How a scene is scored, as its makers edit it: a page for scores, skills and grades, one for rules and one for badges.
class ScoreSetupPanel final : public SetupWindow<ScoreSetupPanel, ScoringSetup> {
 public:
  static constexpr const char* Tool = "scoring";
  enum class Page { Setup, Rules, Badges };
  static constexpr std::array<std::string_view, 12> BadgeIcons{"celebration", "check",      "flag",      "bolt",
                                                               "timer",       "visibility", "lightbulb", "school",
                                                               "search",      "explore",    "groups",    "route"};
  static void Boot();
  static void Open(Page page = Page::Setup);
  const ScoringSetup& Now() const { return QueltScore::Setup(); }
  void Save();
  void Fill();
  void OnLateFrame() override;

 private:
  void Go(Page page);

  // ---- the setup page
  void BuildSetup(Node& body);
  void BuildScores(Node& section);
  void BuildScore(Node& section, const ScoreDef& score);
  void BuildSkills(Node& section);
  std::string FedBy(const std::string& skill) const;
  void BuildGrade(Node& section);
  void BuildVisibility(Node& section);
  void BuildLeaderboard(Node& section);
  void AddScore();
  void AddSkill();

  // ---- rules, in ScoreRulesPage.cpp
  void BuildRules(Node& body);
  void BuildRule(Node& body, const ScoreRule& rule);
  void OwnRules();
  void AddRule();

  // ---- badges, in ScoreBadgesPage.cpp
  void BuildBadges(Node& body);
  void BuildBadge(Node& parent, const BadgeDef& badge);
  void BuildCondition(Node& card, const BadgeDef& badge);
  void AddBadge();

  // ---- what all pages are made of
  using Labels = std::vector<std::string>;
  template <class List>
  using Entry = typename List::value_type;
  // Changes the entry with this id, if it is still there.
  template <class Value, class T, class F>
  Action<Value> On(std::vector<T> ScoringSetup::* list, std::string id, F change, bool redraw = true) {
    return {this, [this, list, id, change, redraw](Value value) {
              for (T& one : (*draft_).*list) {
                if (one.id == id) change(one, value);
              }
              Changed(redraw);
            }};
  }
  template <class T>
  void DeleteButton(Node& card, std::string_view key, std::vector<T> ScoringSetup::* list, const std::string& id) {
    CreatorUI::Button(card, key, ButtonVariant::Ghost, "delete",
                      {this,
                       [this, list, id] {
                         std::erase_if((*draft_).*list, [&](const T& one) { return one.id == id; });
                         Changed();
                       }},
                      ControlSize::Small);
  }
  Box& Section(Node& row, std::string_view key);
  Box& Line(Node& parent, const std::string& name, bool open, const Action<>& press);
  void Unfold(std::string& which, const std::string& id);
  static ::Label& Cell(Node& row, std::string_view words, float width, float grow, bool strong = false);
  static void Drop(Node& parent, std::string_view key, const Labels& labels, int chosen, const Action<int>& set,
                   float width = 150);
  template <class T>
  void NameField(Node& parent, std::string_view key, std::vector<T> ScoringSetup::* list, const T& entry) {
    TextField& field = NameField(
        parent, key, entry.name,
        On<const std::string&>(list, entry.id, [this](T& one, const std::string& typed) { SetName(one.name, typed); }));
    if (entry.id == new_) TypeOver(field), new_.clear();
  }
  TextField& NameField(Node& parent, std::string_view key, const LocText& name, const Action<const std::string&>& set);
  // The row of what is open has a field for its name. All that it says else stands below it.
  template <class T>
  void OpenHead(Node& row, std::vector<T> ScoringSetup::* list, const T& entry) {
    constexpr float High = 54;
    UI::QueltUIFactory::Size(row, -1, High, 1);
    NameField(row, "score.setup.name", list, entry);
    CreatorUI::Icon(row, "expand_less", 20, ColorRole::TextSecondary);
  }
  void SetName(LocText& name, const std::string& typed) const;
  Labels ScoreNames() const;

  Page page_ = Page::Setup;
  std::string openScore_, openSkill_, openRule_, openBadge_, language_;
  std::string new_;                              // what was just added
  bool addedRule_ = false, choseBadge_ = false;  // they come into view
};

std::string IfThere(std::string key);  // of a text; empty if it isn't
// "2.5", as fields show it.
std::string NumberShown(float value);
// Texts by their keys: the beginning, and each of these.
template <class List>
std::vector<std::string> TextsOf(const std::string& beginning, const List& endings) {
  std::vector<std::string> texts;
  for (const auto& ending : endings) texts.push_back(QueltLoc::Get(beginning + std::string(ending)));
  return texts;
}

}  // namespace Quelt::Creator

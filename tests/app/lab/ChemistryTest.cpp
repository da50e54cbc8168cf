// What happens in a glass: a table of experiments, and what stored mixes and definitions keep.
#include <gtest/gtest.h>

#include "app/lab/chemistry/LabChem.h"
#include "app/lab/chemistry/LabSubstances.h"

using namespace Quelt::Interactables;

namespace {

struct Pour {
  const char* id;
  double ml;
};

// This only pours together. Nothing reacts until React is called, so a test can still change the
// gas or the temperature first.
LabMix Mixed(std::initializer_list<Pour> pours) {
  LabMix mix;
  for (const Pour& pour : pours) mix.Add(pour.id, pour.ml);
  return mix;
}

// The mix itself is changed: afterwards it holds the products. The ids stand in the order in which
// React reports them, parted by blanks. The time matters for solids and fizzing, which are dated
// by it.
std::string ReactionsIn(LabMix& mix, double now = 0) {
  std::string ids;
  for (const auto& one : LabChem::React(mix, now)) ids += (ids.empty() ? "" : " ") + one.reaction;
  return ids;
}

// The reactions are written just as ReactionsIn joins them, and their order counts. A row that
// says nothing more allows 0.06 of deviation in the pH and expects a mix that isn't corrosive.
struct Experiment {
  std::vector<Pour> pours;
  const char* reactions;
  float ph, tolerance = 0.06f;
  bool corrosive = false;
};

TEST(Chemistry, ExperimentsEndAsInATrueLaboratory) {
  // The acid hcl and the base naoh both hold 0.1 mmol per mL. With 10 mL against 9, 0.1 mmol of
  // acid stays in 19 mL, which is 0.0053 mol/L or pH 2.28. Vinegar holds 0.83 mmol per mL, so 10
  // mL need 83 mL of the base, and at 41 mL, about half, the pH is near 4.76.
  const Experiment experiments[]{
      {{{"water", 10}}, "", 7},
      // Pure liquids have the pH of their labels.
      {{{"hcl", 10}}, "", 1, 0.01f, true},
      {{{"naoh", 10}}, "", 13, 0.01f, true},
      {{{"vinegar", 10}}, "", 2.42f, 0.01f},
      {{{"lemon", 10}}, "", 2.3f, 0.01f},
      {{{"limewater", 10}}, "", 12.6f, 0.01f, true},
      {{{"na2co3", 10}}, "", 11.63f, 0.01f},
      {{{"soapy", 10}}, "", 9.5f, 0.02f},
      {{{"hcl", 10}, {"naoh", 10}}, "neutralisation", 7, 0.01f},
      {{{"hcl", 10}, {"naoh", 9}}, "neutralisation", 2.28f, 0.02f, true},
      // Vinegar takes more than 80 mL of the base: half way it holds its pH, in the end a few drops decide.
      {{{"vinegar", 10}, {"naoh", 0.13}}, "neutralisation", 2.49f, 0.05f},
      {{{"vinegar", 10}, {"naoh", 41}}, "neutralisation", 4.76f},
      {{{"vinegar", 10}, {"naoh", 82.5}}, "neutralisation", 7, 0.1f},
      {{{"vinegar", 10}, {"naoh", 83}}, "neutralisation", 8.9f, 0.1f},
      {{{"vinegar", 10}, {"naoh", 100}}, "neutralisation", 12.2f, 0.1f, true},
      {{{"lemon", 10}, {"naoh", 90}}, "neutralisation", 9.4f, 0.3f},
      {{{"limewater", 10}, {"hcl", 4}}, "neutralisation", 7, 0.01f},
      {{{"cuso4", 10}, {"naoh", 10}}, "copper_hydroxide", 4.6f},
      {{{"cuso4", 10}, {"limewater", 50}}, "copper_hydroxide", 7, 0.1f},
      {{{"cuso4", 10}, {"na2co3", 10}}, "copper_carbonate", 7, 0.1f},
      {{{"cuso4", 10}, {"detergent", 10}}, "", 4.8f, 0.1f},  // no base is left where copper is
      {{{"limewater", 10}, {"na2co3", 2}}, "limewater_carbonate", 12.52f, 0.02f, true},
      // Soda takes up half of the acid before it gives gas.
      {{{"na2co3", 10}, {"hcl", 5}}, "hydrogen_carbonate", 10.3f, 0.1f},
      {{{"na2co3", 10}, {"hcl", 10}}, "hydrogen_carbonate", 8.34f, 0.03f},
      // Then most of the gas stays in the water: half of the hydrogen carbonate holds the pH.
      {{{"na2co3", 10}, {"hcl", 15}}, "hydrogen_carbonate carbonate_acid", 6.4f, 0.1f},
      {{{"na2co3", 10}, {"hcl", 20}}, "hydrogen_carbonate carbonate_acid", 3.97f, 0.03f},
      {{{"na2co3", 10}, {"vinegar", 2.41}}, "hydrogen_carbonate carbonate_acid", 5.9f, 0.1f},
      {{{"na2co3", 10}, {"lemon", 5}}, "hydrogen_carbonate carbonate_acid", 4, 1},
      {{{"nahco3", 10}}, "", 8.33f, 0.03f},
      {{{"nahco3", 10}, {"naoh", 10}}, "hydrogen_carbonate_base", 11.5f},
      {{{"nahco3", 20}, {"cuso4", 10}}, "copper_hydrogen_carbonate", 4, 0.1f},
      {{{"soapy", 10}, {"water", 10}}, "", 9.2f},
      {{{"soapy", 10}, {"hcl", 1}}, "soap_acid", 7, 0.1f},
      {{{"soapy", 10}, {"limewater", 10}}, "soap_lime", 12.3f, 0.03f, true},
      {{{"soapy", 10}, {"cuso4", 0.5}}, "soap_copper", 7, 0.1f},
  };
  for (const Experiment& experiment : experiments) {
    std::string name;
    LabMix mix;
    for (const Pour& pour : experiment.pours) {
      mix.Add(pour.id, pour.ml);
      name += std::string(pour.id) + " " + std::to_string(pour.ml) + " ";
    }
    // This has to come before the pH and the corrosiveness are read, since it is what makes the
    // mix react. One call must carry the reactions to their end; the second one below has to find
    // nothing left to do.
    EXPECT_EQ(ReactionsIn(mix), experiment.reactions) << name;
    EXPECT_NEAR(LabChem::Ph(mix), experiment.ph, experiment.tolerance) << name;
    EXPECT_EQ(LabChem::Corrosive(mix), experiment.corrosive) << name;
    EXPECT_EQ(ReactionsIn(mix), "") << name << "goes on reacting";
  }
}

TEST(Chemistry, ATypedPhComesBack) {
  // AcidityFor and PhOf must undo each other over the whole scale, ends included. Values close to
  // neutral matter most: with 0.005 of tolerance, 7.04 may not come back as a plain 7.
  for (float ph : {0.0f, 1.0f, 3.0f, 6.9f, 7.0f, 7.04f, 9.5f, 14.0f}) {
    SubstanceDef typed{.id = "typed", .acidity = LabChem::AcidityFor(ph)};
    EXPECT_NEAR(LabChem::PhOf(typed), ph, 0.005f);
  }
}

TEST(Chemistry, SolidsLookLikeMilkAndThenSettle) {
  LabMix copper = Mixed({{"cuso4", 10}, {"naoh", 10}});
  // The time given to React is the moment the solid forms. At 100 it floats as a cloud and nothing
  // has settled; by 106 the cloud is gone and the solid lies on the ground. Both are worked out
  // from the time asked for, without another call to React.
  LabChem::React(copper, 100);
  LabMix lime = Mixed({{"limewater", 10}});
  lime.gas["co2"] = 0.2;
  LabChem::React(lime, 100);
  for (const LabMix* mix : {&copper, &lime}) {
    EXPECT_GT(LabChem::Cloud(*mix, 100).amount, 0.8);
    EXPECT_EQ(LabChem::Cloud(*mix, 106).amount, 0);
    EXPECT_EQ(LabChem::Settled(*mix, 100).amount, 0);
  }
  EXPECT_NEAR(LabChem::Settled(copper, 106).amount, 0.06, 1e-6);
  EXPECT_GT(LabChem::Settled(copper, 106).colour.b, LabChem::Settled(copper, 106).colour.r);

  // Whoever pours leaves most of it on the ground.
  LabMix poured = copper.Take(20, 110);
  EXPECT_NEAR(copper.SolidMl(), 0.051, 1e-6);
  EXPECT_GT(LabChem::Cloud(poured, 110).amount, 0.2);

  // A hundred drops leave one heap, not a hundred.
  LabMix titrated = Mixed({{"cuso4", 10}});
  // Each drop reacts at a time of its own and would leave a solid with its own date. Unless these
  // are joined, the list grows with each drop. The sum must survive the joining: half as much base
  // as in the first mix gives half of its 0.06 mL.
  for (int drop = 0; drop < 100; ++drop) {
    titrated.Add("naoh", LabMix::MlPerDrop);
    LabChem::React(titrated, drop);
  }
  EXPECT_LT(titrated.solids.size(), 10u);
  EXPECT_NEAR(titrated.SolidMl(), 0.03, 1e-6);
}

TEST(Chemistry, AcidsDissolveWhatHasSettled) {
  // In the first row 1 mmol of copper and 2 of base make 1 mmol of hydroxide, and 25 mL of acid
  // bring 2.5 mmol where 2 are needed. The carbonates give back 1 mmol of gas for each mmol
  // dissolved. In the last row the soda leaves free base behind, and the lemon has to neutralise
  // that before it reaches the chalk.
  const struct {
    std::vector<Pour> pours;
    double gas;  // mmol
    Pour acid;
    const char *reactions, *dissolved;
    double released;  // mmol
  } cases[]{
      {{{"cuso4", 10}, {"naoh", 20}}, 0, {"hcl", 25}, "copper_hydroxide_acid", "cuso4", 0},
      {{{"cuso4", 10}, {"na2co3", 10}}, 0, {"vinegar", 5}, "copper_carbonate_acid", "cuso4", 1},
      {{{"limewater", 50}}, 1, {"hcl", 25}, "calcium_carbonate_acid", "calcium", 1},
      {{{"limewater", 50}, {"na2co3", 10}}, 0, {"lemon", 20}, "neutralisation calcium_carbonate_acid", "calcium", 1}};
  for (const auto& [pours, gas, acid, reactions, dissolved, released] : cases) {
    LabMix mix;
    for (const Pour& pour : pours) mix.Add(pour.id, pour.ml);
    if (gas > 0) mix.gas["co2"] = gas;
    LabChem::React(mix, 0);
    // There must be a solid to begin with, or its absence after the acid would prove nothing.
    ASSERT_GT(mix.SolidMl(), 0.1) << pours[0].id;
    mix.Add(acid.id, acid.ml);
    // At 20 the solid has long settled, and the acid must still reach it on the ground.
    EXPECT_EQ(ReactionsIn(mix, 20), reactions);
    EXPECT_LT(mix.SolidMl(), 1e-6) << reactions;
    EXPECT_TRUE(mix.Contains(dissolved)) << reactions;
    // Part of the gas stays dissolved in the liquid, so what has escaped and what remains are
    // added up before comparing.
    EXPECT_NEAR(mix.released["co2"] + mix.gas["co2"], released, 1e-6) << reactions;
  }
}

TEST(Chemistry, StrongAcidsSetWeakOnesFree) {
  // 1 mL of vinegar holds 0.83 mmol of acid, and 8.3 mL of base bring just as much, so only
  // acetate is left. The 0.4 mmol of strong acid then turn 0.4 of it back into vinegar.
  LabMix mix = Mixed({{"vinegar", 1}, {"naoh", 8.3}});
  LabChem::React(mix, 0);
  mix.Add("hcl", 4);
  EXPECT_EQ(ReactionsIn(mix), "acetate_acid");
  EXPECT_FALSE(mix.Contains("hcl"));
  // Amount tells mL of the liquid as it comes from the bottle, not mmol: 0.4 mmol at 0.83 per mL
  // are 0.48 mL.
  EXPECT_NEAR(mix.Amount("vinegar"), 0.4 / 0.83, 1e-3);
  EXPECT_NEAR(LabChem::Ph(mix), 4.79f, 0.03f);
}

TEST(Chemistry, SoapCurdlesAndABaseClearsIt) {
  LabMix acid = Mixed({{"soapy", 10}, {"hcl", 1}}), lime = Mixed({{"soapy", 10}, {"limewater", 2.5}}),
         copper = Mixed({{"soapy", 10}, {"cuso4", 0.5}});
  LabChem::React(copper, 0);
  const Color scum = LabChem::Colour(copper);
  EXPECT_GT(scum.a, 0.8f);
  EXPECT_TRUE(scum.g > scum.b && scum.b > scum.r) << "greenish";
  for (LabMix* mix : {&acid, &lime}) {
    LabChem::React(*mix, 0);
    EXPECT_GT(LabChem::Colour(*mix).a, 0.8f);
    // The base brings 0.1 mmol, as much as the acid had brought to the soap. That is enough to
    // clear the acid curd, while the lime soap must stay as thick as it was.
    mix->Add("naoh", 1);
    LabChem::React(*mix, 0);
  }
  EXPECT_LT(LabChem::Colour(acid).a, 0.4f);
  EXPECT_GT(LabChem::Colour(lime).a, 0.8f) << "lime soap stays";
}

// Gas is led into 10 mL of a liquid.
TEST(Chemistry, LiquidsTakeUpCarbonDioxide) {
  // The outcome depends on how much gas meets the base. 10 mL of naoh hold 1 mmol: 0.2 of gas use
  // up 0.4 and leave 0.6, hence pH 12.78; 0.5 turn all of it into carbonate, and 1 makes hydrogen
  // carbonate. Limewater holds 0.2 mmol: the same amount of gas makes it all chalk, and twice as
  // much dissolves the chalk again as hard water.
  const struct {
    const char* liquid;
    double gas;                  // mmol
    const char *becomes, *gone;  // of what is dissolved
    float ph;
    bool corrosive, milky;
  } cases[]{{"water", 0.1, "co2", "", 4.18f, false, false},
            {"water", 5, "co2", "", 3.88f, false, false},  // most of it bubbles through
            {"naoh", 0.2, "na2co3", "co2", 12.78f, true, false},
            {"naoh", 0.5, "na2co3", "naoh", 11.5f, false, false},
            {"naoh", 1, "nahco3", "na2co3", 8.34f, false, false},
            {"limewater", 0.1, "limewater", "co2", 12.3f, true, true},
            {"limewater", 0.2, "", "limewater", 7, false, true},
            {"limewater", 0.4, "hardwater", "co2", 8.3f, false, false},
            {"detergent", 1, "co2", "", 4.78f, false, false}};
  for (const auto& [liquid, gas, becomes, gone, ph, corrosive, milky] : cases) {
    const std::string name = liquid + (" " + std::to_string(gas));
    LabMix mix = Mixed({{liquid, 10}});
    mix.gas["co2"] = gas;
    LabChem::React(mix, 0);
    EXPECT_NEAR(LabChem::Ph(mix), ph, 0.05f) << name;
    EXPECT_EQ(LabChem::Corrosive(mix), corrosive) << name;
    // The cloud is asked for at the very time of the reaction, before anything can settle.
    EXPECT_EQ(LabChem::Cloud(mix, 0).amount > 0.5, milky) << name;
    EXPECT_EQ(mix.Contains(becomes), *becomes != 0) << name;
    EXPECT_FALSE(mix.Contains(gone)) << name;
    EXPECT_EQ(ReactionsIn(mix), "") << name << " goes on reacting";
  }
}

TEST(Chemistry, HardWaterGivesItsLimeBack) {
  const struct {
    Pour added;
    const char *reactions, *dissolved;
    bool chalk;
  } cases[]{{{"limewater", 10}, "hydrogen_carbonate_base limewater_carbonate", "", true},
            {{"na2co3", 2}, "limewater_carbonate", "nahco3", true},
            {{"soapy", 10}, "soap_lime", "limesoap", false},
            {{"hcl", 4}, "carbonate_acid", "calcium", false}};
  for (const auto& [added, reactions, dissolved, chalk] : cases) {
    // Each row starts from fresh hard water: 0.2 mmol of lime with 0.4 of gas, in which the chalk
    // has dissolved again. What happens on the way there isn't compared, only the reactions after
    // the addition.
    LabMix mix = Mixed({{"limewater", 10}});
    mix.gas["co2"] = 0.4;
    LabChem::React(mix, 0);
    mix.Add(added.id, added.ml);
    EXPECT_EQ(ReactionsIn(mix), reactions);
    EXPECT_EQ(mix.Contains(dissolved), *dissolved != 0) << added.id;
    EXPECT_EQ(mix.SolidMl() > 0.1, chalk) << added.id;
    EXPECT_FALSE(mix.Contains("nacl")) << added.id << ": nothing has brought both sodium and chloride";
  }
}

TEST(Chemistry, WarmWaterHoldsLessGas) {
  LabMix mix = Mixed({{"water", 10}});
  mix.gas["co2"] = 0.3;
  LabChem::React(mix, 0);
  EXPECT_EQ(mix.released["co2"], 0);
  mix.temp = 60;
  // Heating alone moves no gas in the mix; it takes another React to apply the new temperature,
  // even though no substance reacts. At 60 degrees about 0.17 of the 0.3 mmol escape, and the two
  // parts must still add up to 0.3.
  LabChem::React(mix, 0);
  EXPECT_NEAR(mix.released["co2"], 0.17, 0.02);
  EXPECT_NEAR(mix.released["co2"] + mix.gas["co2"], 0.3, 1e-9);
}

TEST(Chemistry, CarbonateFizzesLongEnoughToBeSeen) {
  // The hot mix is copied before either has reacted, so both start from the same unspent soda and
  // acid.
  LabMix cold = Mixed({{"na2co3", 10}, {"hcl", 20}}), hot = cold;
  hot.temp = 99;
  LabChem::React(cold, 50);
  LabChem::React(hot, 50);
  // fizzUntil is a point in time, not a length: begun at 50, the cold glass fizzes for about 8.
  // Heat may shorten that, but never below 1, or nobody would notice it.
  EXPECT_NEAR(cold.fizzUntil, 57.99, 0.01);
  EXPECT_GE(hot.fizzUntil, 51);
  EXPECT_TRUE(cold.foam);
  EXPECT_NEAR(cold.released["co2"], 0.2, 1e-6);
  EXPECT_NEAR(cold.temp, 20.016f, 0.002f);
}

TEST(Chemistry, BoilingDownLeavesWhatIsDissolved) {
  LabMix acid = Mixed({{"hcl", 10}});
  // Only water leaves. The 1 mmol of acid from 10 mL is now in 1 mL, which makes 1 mol/L and pH 0.
  acid.Evaporate(9);
  EXPECT_NEAR(acid.Volume(), 1, 1e-9);
  EXPECT_NEAR(LabChem::Ph(acid), 0, 0.01f);
  LabMix copper = Mixed({{"cuso4", 2}, {"water", 18}});
  const float pale = LabChem::Colour(copper).a;
  // From 20 mL to 4 the copper becomes five times as concentrated. The colour needn't grow at the
  // same rate, but it must more than double.
  copper.Evaporate(16);
  EXPECT_GT(LabChem::Colour(copper).a, 2 * pale);
}

// A maker's own substances: an oil, a colour that reactions make, and a reaction between liquids of the program.
const char* OfAScene = R"({
  "subs": [{"id": "oil", "boil": 230}, {"id": "spirit", "boil": 78},
           {"id": "pink", "colour": "#FF3090", "opacity": 0.9, "c": 0.1},
           {"id": "hcl", "h": 0}, {"id": "bad", "c": {}}],
  "reactions": [{"id": "blush", "uses": {"cuso4": 1, "hcl": 1}, "makes": {"pink": 1}, "minTemp": 60},
                {"id": "endless", "uses": {"water": 0}, "heat": 900}]})";

TEST(Chemistry, EachLiquidBoilsAtItsOwnPointAndGetsNoHotter) {
  // The definitions of a scene are shared by whatever runs here, so a test that needs them loads
  // them itself, and before it pours: the oil and the spirit come from them.
  LabSubstances::Carry(*ReadJson(OfAScene));
  // The lowest boiling point sets the limit only if there is enough of that liquid. Water holds 20
  // mL at 100 degrees when it makes up 5 of them, a quarter, but not with 3, or 15 %. An empty
  // glass has nothing that boils and takes the full 500.
  const std::pair<std::vector<Pour>, float> cases[]{{{{"water", 10}}, 100},
                                                    {{{"oil", 10}}, 230},
                                                    {{{"oil", 15}, {"water", 5}}, 100},
                                                    {{{"oil", 17}, {"water", 3}}, 230},
                                                    {{{"spirit", 5}, {"water", 10}}, 78},
                                                    {{}, 500}};
  for (const auto& [pours, hottest] : cases) {
    LabMix mix;
    for (const Pour& pour : pours) mix.Add(pour.id, pour.ml);
    LabChem::SetTemperature(mix, 500);
    EXPECT_EQ(mix.temp, hottest);
  }
}

TEST(Chemistry, WhatAReactionMakesIsSeen) {
  LabSubstances::Carry(*ReadJson(OfAScene));
  LabMix mix = Mixed({{"cuso4", 10}, {"hcl", 10}});
  // Both substances are there, but at the starting temperature the reaction has to wait. Its
  // minTemp counts as reached at exactly 60.
  EXPECT_EQ(ReactionsIn(mix), "");
  mix.temp = 60;
  EXPECT_EQ(ReactionsIn(mix), "blush");
  const Color shown = LabChem::Colour(mix);
  EXPECT_GT(shown.r, 0.9f);
  EXPECT_LT(shown.g, 0.4f);
  EXPECT_GT(shown.a, 0.6f);
  EXPECT_TRUE(mix.Contains("pink"));
  // 1 mmol is made, and at 0.1 per mL that corresponds to 10 mL of the new liquid.
  EXPECT_NEAR(mix.Amount("pink"), 10, 1e-6);
}

TEST(Chemistry, IndicatorShowsThePh) {
  LabMix mix = Mixed({{"indicator", 1}, {"hcl", 20}});
  EXPECT_GT(LabChem::Colour(mix).r, 0.8f);
  EXPECT_LT(LabChem::Colour(mix).g, 0.3f);
  mix.Add("naoh", 20);
  LabChem::React(mix, 0);
  EXPECT_GT(LabChem::Colour(mix).g, 0.6f);
  EXPECT_EQ(LabSubstances::IndicatorAt(7.5f), (Color{0.15f, 0.64f, 0.375f}));
  // Beyond the end of the scale the last colour holds, so a pH of 20 needs no care from the
  // caller.
  EXPECT_EQ(LabSubstances::IndicatorAt(20), LabSubstances::IndicatorAt(14));
}

// The finer the indicator is spread, the paler; but nobody loses sight of it half way through a titration.
TEST(Chemistry, DilutionFadesAColourOnce) {
  LabMix mix = Mixed({{"indicator", 0.35}, {"hcl", 10}});
  const Color before = LabChem::Colour(mix);
  // The liquid grows from 10.35 to 18.35 mL, so a colour that faded in proportion would keep 56 %
  // of its strength. At least 75 % is asked for. The 2 mL of acid left over keep the mix red, so
  // the fading is compared within one colour.
  mix.Add("naoh", 8);
  LabChem::React(mix, 0);
  const Color after = LabChem::Colour(mix);
  EXPECT_LT(after.a, before.a);
  EXPECT_GT(after.a, 0.75f * before.a);
  EXPECT_GT(after.r - after.b, 0.6f);
}

TEST(Chemistry, WhatIsInAGlassAddsUp) {
  // Products take over the volume of what made them. In the first row 10 mL of acid and 10 of base
  // become 20 mL of salt water, with 0.2 mL of base to spare. With copper, 10 mL of base use up
  // only 5 of the sulfate, so 5 stay and 15 mL count as the new salt.
  const struct {
    std::vector<Pour> pours;
    ByName<double> liquids;
  } cases[]{{{{"hcl", 10}, {"naoh", 10.2}, {"indicator", 0.35}}, {{"naoh", 0.2}, {"indicator", 0.35}, {"nacl", 20}}},
            {{{"hcl", 10}, {"naoh", 4}, {"water", 5}}, {{"hcl", 6}, {"water", 5}, {"nacl", 8}}},
            {{{"cuso4", 10}, {"naoh", 10}}, {{"cuso4", 5}, {"na2so4", 15}}},
            {{{"vinegar", 10}, {"naoh", 83}}, {{"acetate", 93}}},
            {{{"limewater", 10}, {"hcl", 4}}, {{"calcium", 14}}},
            {{{"water", 3}}, {{"water", 3}}}};
  for (const auto& [pours, liquids] : cases) {
    LabMix mix;
    for (const Pour& pour : pours) mix.Add(pour.id, pour.ml);
    LabChem::React(mix, 0);
    const ByName<double> found = mix.Liquids();
    double sum = 0;
    size_t seen = 0;
    for (const auto& [id, ml] : found) {
      sum += ml;
      // Traces under a thousandth of a mL aren't counted, as calculating can leave them behind.
      // Comparing the number with the list then shows that no unexpected liquid is present.
      seen += ml > 1e-3;
    }
    EXPECT_NEAR(sum, mix.Volume(), 1e-6);
    EXPECT_EQ(seen, liquids.size()) << pours[0].id;
    // A liquid that is missing counts as -1, so the check fails with its name instead of at()
    // throwing.
    for (const auto& [id, ml] : liquids) EXPECT_NEAR(found.count(id) ? found.at(id) : -1, ml, 1e-3) << id;
  }
  LabMix boiled = Mixed({{"hcl", 10}});
  boiled.Evaporate(9);
  // The acid of 10 mL is still there, but the glass holds 1 mL. The parts have to add up to the
  // real volume, so 1 is told and not 10.
  EXPECT_NEAR(boiled.Liquids().at("hcl"), 1, 1e-6);
}

TEST(Chemistry, MixesAreKeptAndBadOnesDoNoHarm) {
  LabMix mix = Mixed({{"cuso4", 10}, {"naoh", 10}});
  LabChem::React(mix, 12.5);
  mix.gas["co2"] = 0.5;
  mix.cracked = true;
  mix.fizzUntil = 20;
  const Json kept = mix.ToJson();
  // The pair is the volume in mL and the amount in mmol. Of the 1 mmol of copper sulfate, 0.5 has
  // gone into the solid, but its 10 mL of liquid remain.
  EXPECT_EQ(kept["subs"]["cuso4"], Json({10.0, 0.5}));
  EXPECT_EQ(LabMix::FromJson(kept).ToJson(), kept);
  // An untouched mix writes its substances and temperature and nothing else; fields for solids,
  // gas or cracks appear only when there is something to keep.
  EXPECT_EQ(LabMix().ToJson(), *ReadJson(R"({"subs": {}, "t": 20.0})"));

  // Kept when soap and vinegar couldn't react yet.
  EXPECT_NEAR(LabChem::Ph(LabMix::FromJson(*ReadJson(R"({"subs": {"soapy": [10, 0]}})"))), 9.5f, 0.02f);
  EXPECT_NEAR(LabChem::Ph(LabMix::FromJson(*ReadJson(R"({"subs": {"vinegar": [10, 0]}})"))), 2.42f, 0.02f);

  // Wrong types, missing numbers and negative volumes must all be skipped while reading. Even
  // "hcl", which has a volume but no amount, is left out, so each of these texts ends as an empty,
  // neutral mix that can still go through React.
  for (const char* bad : {"null", "[1]", R"({"subs": [[1, 2]], "sol": {"a": 1}, "gas": 3, "fz": [1]})",
                          R"({"subs": {"hcl": [10], "naoh": [-5, -1]}, "sol": [[1, "x", null], 2]})"}) {
    LabMix read = LabMix::FromJson(*ReadJson(bad));
    LabChem::React(read, 0);
    EXPECT_EQ(read.Volume(), 0) << bad;
    EXPECT_EQ(LabChem::Ph(read), 7) << bad;
  }
}

TEST(Chemistry, EachSceneHasItsOwnDefinitions) {
  // One's own definitions come in two calls, one for substances and one for reactions. "pink"
  // exists both here, with 0.3, and in the scene, with 0.1, so the tests below can tell which one
  // was used.
  LabSubstances::SetMine(
      std::vector{SubstanceDef{.id = "ink", .conc = 0.2f}, SubstanceDef{.id = "pink", .conc = 0.3f}});
  LabSubstances::SetMine(std::vector{ReactionDef{.id = "mine", .uses = {{"water", 1}, {"hcl", 1}}}});
  LabSubstances::Carry(*ReadJson(OfAScene));
  EXPECT_EQ(LabSubstances::Get("hcl")->acidity, 0.1f) << "what the program brings stays as it is";
  EXPECT_EQ(LabSubstances::Get("bad"), nullptr);
  EXPECT_EQ(LabSubstances::Get("pink")->conc, 0.1f) << "what everybody here has counts";
  // The list is fetched anew at each call, because loading or clearing a scene changes which
  // reactions are tried.
  const auto tried = [](std::string_view id) {
    return std::ranges::any_of(LabSubstances::Reactions(), [&](const auto& one) { return one.reaction->id == id; });
  };
  EXPECT_TRUE(tried("blush"));
  EXPECT_FALSE(tried("mine")) << "others don't have it";

  // What a scene is to carry normally keeps the version the scene already has, 0.1. Naming "pink"
  // as just saved puts one's own 0.3 in its place.
  const Json carried = LabSubstances::CarryFor({"pink"});
  ASSERT_EQ(carried["subs"].size(), 1u);
  EXPECT_EQ(carried["subs"][0]["c"], Json(0.1)) << "another maker may have changed it since";
  EXPECT_EQ(LabSubstances::CarryFor({"pink"}, "pink")["subs"][0]["c"], Json(0.3)) << "it has just been saved";
  // The three are "mine", "blush" and "endless". "mine" isn't tried while the scene lacks it, but
  // it is handed on here, so the scene can have it afterwards.
  EXPECT_EQ(carried["reactions"].size(), 3u) << "also those between substances of the program";

  // Loading nothing takes away what the scene had brought. One's own definitions stay, as "ink"
  // below shows.
  LabSubstances::Carry({});
  EXPECT_EQ(LabSubstances::Get("oil"), nullptr);
  EXPECT_FALSE(tried("blush"));

  // "nacl" is known but isn't offered, even when it is asked for. "ink" is, although it comes from
  // one's own definitions and not from the program.
  LabSubstances::Offer({"nacl", "hcl", "ink"});
  std::string offered;
  for (const SubstanceDef* one : LabSubstances::Offered()) offered += one->id + " ";
  EXPECT_EQ(offered, "hcl ink ");
}

}  // namespace

#include <gtest/gtest.h>

#include "content/motions/OnFeet.h"
#include "content/people/PersonBody.h"
#include "engine/files/ModelData.h"
#include "tests/support/engine/Stage.h"

namespace {

// What a ray meets first.
struct Hit {
  float distance = 1e9f;
  bool outside = false;
  Vector3 color;

  void Look(const PersonModel::Mesh& mesh, Vector3 from, Vector3 way) {
    for (const auto& triangle : mesh.triangles) {
      const Vector3 a = mesh.points[triangle[0]].place, b = mesh.points[triangle[1]].place - a,
                    c = mesh.points[triangle[2]].place - a, p = Cross(way, c), at = from - a;
      const float determinant = Dot(b, p);
      if (std::abs(determinant) < 1e-12f) continue;
      const float u = Dot(at, p) / determinant, v = Dot(way, Cross(at, b)) / determinant,
                  t = Dot(c, Cross(at, b)) / determinant;
      if (u < 0 || v < 0 || u + v > 1 || t <= 0 || t >= distance) continue;
      *this = {t, determinant > 0, mesh.points[triangle[0]].color};
    }
  }
};

TEST(Person, AnyLookMakesASoundModel) {
  PersonLook odd;
  odd.height = NAN;
  odd.build = 50;
  odd.cap = true;
  PersonLook old;
  old.age = PersonLook::Old;
  old.head = PersonLook::Square;
  old.beard = PersonLook::Full;
  old.glasses = old.skirt = true;
  old.top = PersonLook::Cardigan;
  for (PersonLook look :
       {PersonLook{}, PersonLook::Number(1), PersonLook::Number(2), PersonLook::Number(3), odd, old}) {
    PersonModel person(look);
    ModelData read;
    ASSERT_EQ(ModelData::Read(person.Glb(), read), "");
    ASSERT_EQ(read.meshes.size(), 2u);
    EXPECT_EQ(read.meshes[0].shapeNames,
              (std::vector<std::string>{"eyeBlink", "mouthSmile", "jawOpen", "browInnerUp", "mouthFunnel",
                                        "eyeWideLeft", "eyeWideRight", "mouthLeft", "mouthFrown"}));
    EXPECT_LT(read.Triangles(), 14'000u);
    Bounds bounds;
    for (const ModelData::Mesh& mesh : read.meshes) {
      const ModelData::Part& part = mesh.parts.at(0);
      for (size_t i = 0; i < part.positions.size(); ++i) {
        bounds.Add(part.positions[i]);
        Vector4 weight = part.weights[i];
        ASSERT_NEAR(weight.x + weight.y + weight.z + weight.w, 1, 1e-3f);
        ASSERT_NEAR(part.normals[i].Length(), 1, 1e-3f);
      }
    }
    EXPECT_NEAR(bounds.min.y, 0, 0.01f);
    if (std::isfinite(look.height)) EXPECT_NEAR(bounds.max.y, look.height, 0.12f);  // with hair
    EXPECT_GT(bounds.size().x, 1.2f);
    EXPECT_LT(bounds.size().z, 0.6f);
  }
}

// Those who come with the program, and those who meet in its lessons, aren't taken for each other.
TEST(Person, HasAFaceOfTheirOwn) {
  const std::vector<uint32_t> groups[] = {{3, 6, 8, 12, 15, 19, 22}, {4, 5, 8, 12, 15, 73}};
  for (const std::vector<uint32_t>& people : groups) {
    for (size_t i = 0; i < people.size(); ++i) {
      for (size_t j = 0; j < i; ++j) {
        const PersonLook one = PersonLook::Number(people[i]), other = PersonLook::Number(people[j]);
        const int differences =
            (one.head != other.head) + (one.eyes != other.eyes) + (one.nose != other.nose) + (one.brows != other.brows);
        EXPECT_GE(differences, 2) << people[i] << " and " << people[j];
      }
    }
  }
}

// They look friendly, and one still sees who smiles and who minds.
TEST(Person, SmilesALittleUnlessTheyMind) {
  const PersonModel person{PersonLook{}};
  const auto corners = [&](std::string_view name) {  // how far they rise
    const auto& found = *std::ranges::find(person.face.expressions, name, &PersonModel::Expression::name);
    const auto [lowest, highest] = std::ranges::minmax(found.moves, {}, &Vector3::y);
    return highest.y > -lowest.y ? highest.y : lowest.y;
  };
  EXPECT_GT(corners("mouthSmile"), 0.008f);
  EXPECT_LT(corners("mouthFrown"), -0.008f);
}

// A face that loses triangles, or a garment turned inside out, shows as a hole.
TEST(Person, IsClosedWhereItIsSeen) {
  PersonModel person{PersonLook{}};
  // Rays from all sides at the height of face, chest and hips meet the outside first.
  for (float height : {0.1f, 0.5f, 0.95f, 1.15f, 1.3f, 1.5f, 1.65f}) {
    for (int i = 0; i < 36; ++i) {
      float turn = 2 * Pi * static_cast<float>(i) / 36;
      Vector3 from{3 * std::sin(turn), height * 0.967f, 3 * std::cos(turn)}, way = -Vector3{from.x, 0, from.z}.Unit();
      Hit hit;
      for (const PersonModel::Mesh* mesh : {&person.body, &person.face}) hit.Look(*mesh, from, way);
      if (hit.distance < 1e9f)
        EXPECT_TRUE(hit.outside) << "height " << height << ", side " << i * 10;
      else
        EXPECT_LT(height, 0.9f) << "side " << i * 10;  // between the legs
    }
  }
}

TEST(Person, KneesStayBelowTheirSkirt) {
  PersonLook look;
  look.skirt = true;
  look.trousers = Color{0, 1, 0, 1};
  const PersonModel person(look);
  Stage stage;
  const Animator& animator = *PersonBody(person).Stand(stage.Add("Person")).Get<Animator>();
  for (const char* name : {"seated", "walk", "run"}) {
    const Own<BodyMotion> motion = MotionNamed(name);
    for (int moment = 0; moment < 8; ++moment) {
      const float time = motion->length * static_cast<float>(moment) / 8;
      Humanoid::Figure figure;
      animator.body()->Unfold(motion->At({time, 0, *animator.body(), animator, {}}, nullptr), figure);
      PersonModel::Mesh posed = person.body;
      for (PersonModel::Point& point : posed.points) {
        Vector3 place;
        for (size_t i = 0; i < 4; ++i) {
          const size_t bone = point.bones[i];
          place += (figure.places[bone] + figure.whole[bone] * (point.place - person.joints[bone])) * point.weights[i];
        }
        point.place = place;
      }
      for (const HumanBone knee : {HumanBone::LeftLowerLeg, HumanBone::RightLowerLeg}) {
        const Vector3 way = Vector3{0, -0.5f, -1}.Unit();
        Hit hit;
        hit.Look(posed, figure.places[static_cast<size_t>(knee)] - way, way);
        EXPECT_LT(hit.color.x, 0.001f) << name << " at " << time;  // the tights have some red
      }
    }
  }
}

}  // namespace

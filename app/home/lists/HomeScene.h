#pragma once
class Scene;

// Where people come after they have signed in: their spaces, and the ready-made ones.
void BuildHomeScene(Scene& scene);

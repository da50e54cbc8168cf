#pragma once

// The blocks that touch the space and the people in it.
void RegisterWorldTriggers();      // clicks, keys
void RegisterMotion();             // moving, turning, resizing things
void RegisterThings();             // words, colours, whether things are seen and fall
void RegisterPlayerActions();      // teleporting, freezing, messages
void RegisterReporters();          // where things and players are
void RegisterWorldEffects();       // highlights, short sounds
void RegisterAnimations();         // the clips of models
void RegisterMedia();              // films, sounds and pictures
void RegisterElementTriggers();    // when they play, and when things are shown
void RegisterPlayerTriggers();     // what the player stands in, comes near to, looks at, holds or touches
void RegisterCollisionTriggers();  // what things touch
void RegisterDevices();            // things that follow real devices
void RegisterTextPlates();         // what stands behind words
void RegisterScriptCopies();       // copies and new things

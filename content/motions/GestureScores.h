#pragma once

// Name, length and the time in which everything goes back to rest; then a line for each part of the body. R and L
// are the arms, with a pose and its strength. "3 .1~.4" reaches 3 between these seconds; "[...]x2+.5" happens twice,
// half a second apart.
inline constexpr const char* GestureScores[] = {
    "wave 3.2 home 2.36~3.1: R beat*.9 0~.4, wave_out .18~.66, [wave_in .64~.9, wave_out .9~1.18]x2+.56, "
    "wave_in*.95 1.76~2.06, beat*.8 2.14~2.6; lean -3 .1~.7; tilt 6 .2~.8, 3 1.3~1.8; nod -3 .2~.7",
    "greet 2.8 home 1.65~2.5: R heart 0~.6; L back*.25 .2~.9; bend 9 .3~1; hpitch 10 .3~1; hz -.04 .3~1; "
    "nod 12 .2~.85, -3 1.35~2",
    "clap 2.9 home 2.1~2.8 lag .25: R clap_open 0~.45, [clap_shut .45~.6, clap_open .6~.79]x5+.345; L as R; "
    "meet [1 .46~.6, 0 .61~.78]x5+.345; bend 3 0~.5; nod 4 .1~.5, -2 .9~1.4, 3 1.4~1.9; tilt 4 .2~.9, -3 1.2~1.9",
    "thumbs_up 2.6 home 1.75~2.5: R thumb*.8 0~.4, thumb .36~.62; nod 7 .45~.7, -2 .7~1; tilt -5 .3~.8; lean 2 .1~.6",
    "point 2.8 home 1.85~2.65: side -14 0~.15, 0 .5~.8; look -8 .05~.4; R point*.35 0~.35, point .22~.66; "
    "bend 3 .3~.7; w .2 .2~.9",
    "nod_yes 1.7 home 1.36~1.65: nod -4 0~.18, 13 .16~.44, 0 .44~.7, 9 .7~.94, 0 .94~1.18, 4 1.18~1.36; "
    "bend 2.5 .1~.5; up 8 .16~.44, 0 .44~.7, 5 .7~.94, 0 .94~1.2",
    "shake_no 1.9 home 1.34~1.8: look 17 0~.28, -19 .28~.66, 14 .66~1.02, -8 1.02~1.34; "
    "side -12 0~.28, 14 .28~.66, -10 .66~1.02, 6 1.02~1.34; turn 2 .05~.35, -2.5 .35~.75, 1.5 .75~1.1; nod 5 0~.5; "
    "tilt 2 0~.5, -2 .5~1.1",
    "raise_hand 3.4 home 2.7~3.35: R beat*.9 0~.45, count .15~.62, raise .36~.95, raise*.94 1.2~1.7, raise 1.7~2.2, "
    "count 2.3~2.75, beat*.6 2.5~2.95; up 8 .1~.3; nod -6 .2~.8; lean -2 .2~.9",
    "think 5 home 4~4.85: R chin .1~.85; L fold 0~.7; nod 5 .3~1, -7 1.5~2.1, 4 2.9~3.5; "
    "look 6 .3~1, -12 1.5~2.2, 3 2.9~3.5; tilt 5 .4~1.1, -4 1.6~2.3; up 12 1.35~1.55, -6 2.8~3; "
    "side -14 1.35~1.55, 4 2.8~3; bend 3 .2~1; w .6 1.9~3",
    "talk0 2.4 home 1.4~2.2: R explain*.8 0~.48, beat*.6 .5~.74, explain*.75 .74~1; L explain*.3 .2~.7; "
    "nod 5 .45~.7, 0 .7~1, 3 1~1.25; tilt -3 .1~.7",
    "talk1 3 home 2~2.8: R explain 0~.5, [explain*.8 .62~.85, explain 1~1.22]x2+.7; "
    "L explain*.8 .08~.6, [explain*.62 .7~.95, explain*.85 1.06~1.3]x2+.7; nod 6 .55~.8, -1 .85~1.15, 5 1.15~1.4, 0 "
    "1.5~1.8; "
    "tilt 4 .1~.7, -2 1.2~1.8; bend 3 .1~.7",
    "talk2 2.8 home 1.8~2.65: R offer*.5 0~.35, offer .25~.75, offer*.9 1~1.3; L explain*.2 .2~.9; look -6 .1~.5; "
    "nod 6 .5~.85, 0 1~1.5; tilt -5 .2~.8; bend 4 .1~.75; w .1 .2~1",
    "talk3 3.2 home 2.1~3: R explain*.6 0~.35, wide .3~.85, wide*.9 1.1~1.5; "
    "L explain*.6 .06~.42, wide*.92 .38~.95, wide*.84 1.15~1.6; nod 4 0~.35, -7 .35~.85; bend 3 0~.35, -3 .35~.9; "
    "look -9 .4~.8, 9 1.1~1.7",
    "talk4 2.8 home 1.8~2.65: R heart*.5 0~.3, heart .2~.65, heart*.93 .9~1.1, heart 1.1~1.3; L explain*.3 .2~.8; "
    "nod 8 .3~.8, 2 1~1.4; tilt 7 .3~.9; bend 3 .2~.8",
    "talk5 2.7 home 1.5~2.4: R shrug*.4 0~.3, shrug .22~.62, shrug*.85 .9~1.2; "
    "L shrug*.35 .03~.34, shrug*.95 .28~.68, shrug*.8 .95~1.25; tilt 11 .2~.65, 8 .9~1.3; nod -4 .2~.6, 4 1~1.4; "
    "look 7 .2~.6, -7 .9~1.3; hy -.006 .2~.6",
    "talk6 2.7 home 1.85~2.6: R beat 0~.36, stop .18~.6, stop*.9 .7~.92, stop .92~1.15, beat*.7 1.65~2.1; "
    "L beat*.15 .2~.8; nod 5 .4~.75, 0 .8~1.2; bend -3 .1~.6; tilt -3 .3~.8",
    "talk7 4 home 2.9~3.75: R offer*.9 0~.6, offer*.35 1.3~1.9; L explain*.15 0~.6, offer*.85 1.25~1.85; "
    "look 12 .1~.6, -14 1.2~1.8; tilt 6 .2~.7, -7 1.3~1.9; nod 5 .4~.8, 0 .9~1.2, 6 1.65~2.05, 0 2.1~2.6; "
    "w .7 .1~.9, -.8 1.2~2",
    "talk8 2.9 home 2~2.8: R pinch 0~.5, [pinch*.84 .52~.72, pinch .72~.9]x3+.48; L beat*.3 .1~.7; "
    "nod 4 .2~.5, [8 .74~.94, 3 .96~1.2]x3+.48; bend 4 .1~.6",
    "talk9 2.8 home 1.7~2.6: R sweep_in 0~.48, sweep_out .5~.95, sweep_out*.9 1.1~1.4; "
    "L sweep_in*.4 .1~.5, sweep_out*.5 .55~1.05; look 10 .3~.6, -11 .6~.95, 7 .95~1.25, 0 1.25~1.7; "
    "turn 5 0~.5, -5 .5~1; nod 4 .1~.6",
    "talk10 3.4 home 2.3~3.2: R beat*.8 0~.36, count .15~.58, [count*.88 .8~.98, count .98~1.14]x2+.6; "
    "L explain*.55 .15~.75, explain*.4 1.3~1.6, explain*.55 1.6~1.85; nod [6 .95~1.18, 0 1.2~1.5]x2+.6; "
    "tilt 4 .2~.8, -3 1.3~1.7; up -8 .1~.25, 0 .8~.95"};

# How this house is compiled: layers, their precompiled headers, programs and tests.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(QUELT_SANITIZE OFF CACHE STRING "ON: address and undefined-behaviour sanitizers; thread: the one for threads")
find_package(PkgConfig REQUIRED)

# One set of flags for everything, so that precompiled headers fit wherever they are used.
set(flags -std=c++20 -Wall -Wextra -Werror -Wno-unused-parameter -Wno-missing-field-initializers
  -Wno-deprecated-declarations  # the standard library of g++ 12 uses some itself
  -fno-math-errno -ffunction-sections -fdata-sections -pthread -g1)
if(QUELT_SANITIZE STREQUAL thread)
  set(optimised -O1)
  set(quick -O1)
  list(APPEND flags -fsanitize=thread -fno-omit-frame-pointer)
  add_link_options(-fsanitize=thread)
elseif(QUELT_SANITIZE)
  set(optimised -O1)
  set(quick -O1)
  list(APPEND flags -fsanitize=address,undefined,fuzzer-no-link -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libclang_rt.fuzzer_no_main-x86_64.a
    OUTPUT_VARIABLE FUZZER OUTPUT_STRIP_TRAILING_WHITESPACE)
else()
  set(optimised -O2)
  set(quick -O0)
endif()
add_link_options(-fuse-ld=lld-19 -Wl,--gc-sections -pthread)

# All work trees share one compiler cache: paths are taken relative to the tree.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1 CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_MAXSIZE=20G
    CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

# Headers of every package are visible everywhere; what a layer links says what it uses.
foreach(package harfbuzz freetype2 libpng bullet sdl2 libsecret-1 opus)
  pkg_check_modules(found REQUIRED ${package})
  foreach(folder ${found_INCLUDE_DIRS})
    if(NOT folder MATCHES "^/usr/include(/x86_64-linux-gnu)?/?$" AND NOT "-isystem${folder}" IN_LIST flags)
      list(APPEND flags -isystem${folder})
    endif()
  endforeach()
endforeach()

# Headers of libraries alone. Read from standard input at the root folder, so that no path of the tree enters the
# result and every tree gets the same bytes, which is what the shared cache compares.
function(precompile name headers)
  set(output ${CMAKE_BINARY_DIR}/${name}.pch)
  string(JOIN " " files ${headers})
  list(TRANSFORM headers PREPEND ${CMAKE_SOURCE_DIR}/)
  string(JOIN " " command ${CMAKE_CXX_COMPILER} -x c++-header ${flags} ${ARGN}
    -fpch-instantiate-templates -Xclang -fno-pch-timestamp - -o ${output})
  add_custom_command(OUTPUT ${output}
    COMMAND sh -c "cd ${CMAKE_SOURCE_DIR} && cat ${files} | (cd / && ${command})"
    DEPENDS ${headers} VERBATIM COMMENT "Precompiling ${files}")
  add_custom_target(${name}-headers DEPENDS ${output})
endfunction()
precompile(program base/Precompiled.h ${optimised})
precompile(tests "base/Precompiled.h;tests/Precompiled.h" ${quick})

# Compiles a target's sources with one of the two: `program`, or `tests`.
function(compiled target with)
  target_compile_options(${target} PRIVATE ${flags} -include-pch ${CMAKE_BINARY_DIR}/${with}.pch)
  if(with STREQUAL tests)
    target_compile_options(${target} PRIVATE ${quick})
  else()
    target_compile_options(${target} PRIVATE ${optimised})
  endif()
  target_include_directories(${target} PRIVATE ${CMAKE_SOURCE_DIR})
  add_dependencies(${target} ${with}-headers)
  get_target_property(sources ${target} SOURCES)
  set_source_files_properties(${sources} PROPERTIES OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/${with}.pch)
endfunction()

function(found_sources out folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "^(app|service)/Main.cpp$")
  set(${out} ${sources} PARENT_SCOPE)
endfunction()

function(layer name)
  cmake_parse_arguments(ARG "" "" "USES;PACKAGES;LIBRARIES" ${ARGN})
  found_sources(sources ${name})
  add_library(${name} STATIC ${sources} ${ARG_UNPARSED_ARGUMENTS})
  compiled(${name} program)
  set(libraries)
  foreach(package ${ARG_PACKAGES})
    string(MAKE_C_IDENTIFIER ${package} id)
    pkg_check_modules(${id} REQUIRED ${package})
    list(APPEND libraries ${${id}_LINK_LIBRARIES})
  endforeach()
  target_link_libraries(${name} PUBLIC ${ARG_USES} ${libraries} ${ARG_LIBRARIES})
  set_target_properties(${name} PROPERTIES LAYERS "${ARG_USES}")
endfunction()

# All layers that stand below those given, and themselves.
function(found_layers out)
  set(all ${ARGN})
  foreach(layer ${ARGN})
    get_target_property(below ${layer} LAYERS)
    found_layers(below ${below})
    list(APPEND all ${below})
  endforeach()
  list(REMOVE_DUPLICATES all)
  set(${out} ${all} PARENT_SCOPE)
endfunction()

# For the one source that sees the headers of a package which others don't need.
function(headers source package)
  pkg_check_modules(seen REQUIRED ${package})
  list(TRANSFORM seen_INCLUDE_DIRS PREPEND -isystem)
  set_source_files_properties(${source} PROPERTIES COMPILE_OPTIONS "${seen_INCLUDE_DIRS}")
endfunction()

function(program name)
  cmake_parse_arguments(ARG "" "FROM" "USES" ${ARGN})
  add_executable(${name} ${ARG_FROM})
  compiled(${name} program)
  target_link_libraries(${name} PRIVATE ${ARG_USES})
endfunction()

# What several programs of tests share stands in tests/support, by the layer it needs.
function(found_support out)
  set(all)
  foreach(folder ${ARGN})
    found_sources(sources tests/support/${folder})
    list(APPEND all ${sources})
  endforeach()
  set(${out} ${all} PARENT_SCOPE)
endfunction()

function(tool name)
  cmake_parse_arguments(ARG "" "FOLDER" "USES;SUPPORT" ${ARGN})
  found_sources(sources ${ARG_FOLDER})
  found_support(support ${ARG_SUPPORT})
  add_executable(${name} ${sources} ${support})
  compiled(${name} program)
  target_link_libraries(${name} PRIVATE ${ARG_USES})
endfunction()

function(tests layer)
  cmake_parse_arguments(ARG "" "" "USES;SUPPORT" ${ARGN})
  found_sources(sources tests/${layer})
  found_support(support ${ARG_SUPPORT})
  add_executable(test-${layer} ${sources} ${support} tests/support/Main.cpp)
  compiled(test-${layer} tests)
  target_link_libraries(test-${layer} PRIVATE ${layer} ${ARG_USES} gmock gtest)
  # Tests bring unoptimised copies of the program's inline functions. The linker keeps the first of each, so the
  # program comes first.
  found_layers(layers ${layer} ${ARG_USES})
  list(TRANSFORM layers REPLACE "(.+)" "$<TARGET_FILE:\\1>")
  list(JOIN layers "," archives)
  target_link_options(test-${layer} PRIVATE "LINKER:--whole-archive,${archives},--no-whole-archive")
endfunction()

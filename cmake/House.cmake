# The common functions behind every folder's CMakeLists.txt:
#
#   house_library(bedrock LINKS services maths)       all *.cpp of the folder
#   house_library(scenedoc FOLDERS fsm entities LINKS …)  one library of several folders that refer to each other
#   house_program(packtool LINKS bedrock)             the same, as a program in build/PRESET/bin; what `./run help`
#                                                     says of it stands in programs.txt
#   house_module(dx8drv PLACE drivers LINKS …)        the same, as a file that programs load while they run, in
#                                                     the folder PLACE beside them
#
# They also build tests/*.cpp of each folder into one test program and bench/*.cpp into one benchmark program, when
# these folders exist. What such a program needs beyond the library of its folder:
#
#   house_extras(sparklib_test LINKS windowtest NEEDS dx8drv DEFINES SERVER="…" BESIDE Images)
#
# All of them but what NOT_INSTALLED marks go into the installed folder: programs into bin, with what lies beside them
# in the build, and libraries into lib.
#
# Libraries are shared ones: what a program loads while it runs uses the same `Sys` as the program.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
# Games have libraries of their own, and a program loads only one of each name.
set(CMAKE_SHARED_LIBRARY_PREFIX libzorvel_)
# Programs are linked anew only when what they link themselves has changed, not with every library below it.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
# An installed folder may lie anywhere: its files find their libraries from their own place.
set(CMAKE_INSTALL_RPATH "$ORIGIN/../lib")

option(HOUSE_SANITIZE "Build with the address and undefined behaviour sanitizers" OFF)
option(HOUSE_TESTS "Build the tests" ON)
option(HOUSE_BENCHMARKS "Build the benchmarks, which share code with the tests" OFF)

# Other build folders and checkouts take what the first one compiled: their own paths are no part of the key.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_NOHASHDIR=1 CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} ${CCACHE})
endif()

add_compile_options(-Wall -Wextra -Wpedantic -Wnon-virtual-dtor -Woverloaded-virtual -ffp-contract=off)
# Nobody replaces a function of a library from outside, so calls within one may be direct.
add_compile_options(-fno-semantic-interposition)
add_link_options(-Wl,-z,defs)
if(HOUSE_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

include_directories(${PROJECT_SOURCE_DIR})
find_package(Threads REQUIRED)
if(HOUSE_TESTS OR HOUSE_BENCHMARKS)
  find_package(GTest REQUIRED)
endif()
if(HOUSE_BENCHMARKS)
  find_package(benchmark REQUIRED)
endif()
enable_testing()

# Tests are named after their folder, so that `./test bedrock` can pick them.
function(house_tests NAME FOLDER)
  set(directory ${CMAKE_CURRENT_SOURCE_DIR}/${FOLDER})
  cmake_path(NORMAL_PATH directory)
  string(REGEX REPLACE "/$" "" directory ${directory})
  file(GLOB tests CONFIGURE_DEPENDS ${directory}/tests/*.cpp)
  if(tests AND HOUSE_TESTS)
    file(RELATIVE_PATH prefix ${PROJECT_SOURCE_DIR} ${directory})
    add_executable(${NAME}_test ${tests})
    set_target_properties(${NAME}_test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${prefix}/tests)
    set_property(GLOBAL APPEND PROPERTY HOUSE_TESTS "${prefix}/ ${NAME}_test")
    target_link_libraries(${NAME}_test PRIVATE ${ARGN} testkit GTest::gmock GTest::gtest_main)
    # Tests are compiled far more often than they run, and most of their time is spent in the libraries.
    target_compile_options(${NAME}_test PRIVATE -O0)
    # Where a library that was loaded later keeps its thread-local storage, the leak check only guesses, and crashes
    # when it guesses wrong. Without this it does not look there.
    # Mesa leaks while it fills its cache of shaders, so that tests would fail on a new machine, and pass the next time.
    set(suites ${CMAKE_CURRENT_BINARY_DIR}/${NAME}_suites.cmake)
    file(GENERATE OUTPUT ${suites} CONTENT "set(program [[$<TARGET_FILE:${NAME}_test>]])
set(folder ${prefix})
set(properties TIMEOUT 300 ENVIRONMENT ASAN_OPTIONS=intercept_tls_get_addr=0 ENVIRONMENT_MODIFICATION
  MESA_SHADER_CACHE_DISABLE=set:true)
include([[${PROJECT_SOURCE_DIR}/cmake/Suites.cmake]])\n")
    set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${suites})
  endif()
  file(GLOB benches CONFIGURE_DEPENDS ${directory}/bench/*.cpp)
  if(benches AND HOUSE_BENCHMARKS)
    add_executable(${NAME}_bench ${benches})
    set_target_properties(${NAME}_bench PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    target_link_libraries(${NAME}_bench PRIVATE ${ARGN} testkit benchmark::benchmark_main)
  endif()
endfunction()

# What a test or benchmark program takes beyond the library of its folder, where it is built at all: libraries, what is
# built before it, definitions, and what programs find beside themselves.
function(house_extras NAME)
  if(NOT TARGET ${NAME})
    return()
  endif()
  cmake_parse_arguments(ARG "" "" "LINKS;NEEDS;DEFINES;BESIDE" ${ARGN})
  target_link_libraries(${NAME} PRIVATE ${ARG_LINKS})
  target_compile_definitions(${NAME} PRIVATE ${ARG_DEFINES})
  if(ARG_NEEDS)
    add_dependencies(${NAME} ${ARG_NEEDS})
  endif()
  get_target_property(folder ${NAME} RUNTIME_OUTPUT_DIRECTORY)
  foreach(entry ${ARG_BESIDE})
    file(MAKE_DIRECTORY ${folder})
    file(REMOVE_RECURSE ${folder}/${entry})
    file(CREATE_LINK ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${entry} ${folder}/${entry} SYMBOLIC)
  endforeach()
endfunction()

# The library behind a folder, from the *.cpp of it and of its FOLDERS but the one named EXCEPT.
# Without sources it only passes on what it links.
function(house_sources NAME TESTED EXCEPT)
  cmake_parse_arguments(ARG "NOT_INSTALLED" "PLACE" "FOLDERS;LINKS" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  foreach(folder ${ARG_FOLDERS})
    file(GLOB more CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(APPEND sources ${more})
  endforeach()
  list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/${EXCEPT})
  if(sources)
    add_library(${NAME} SHARED ${sources})
    target_link_libraries(${NAME} PUBLIC ${ARG_LINKS})
    if(NOT ARG_NOT_INSTALLED)
      install(TARGETS ${NAME} DESTINATION lib)
    endif()
  else()
    add_library(${NAME} INTERFACE)
    target_link_libraries(${NAME} INTERFACE ${ARG_LINKS})
  endif()
  foreach(folder ${ARG_FOLDERS})
    cmake_path(GET folder FILENAME suffix)
    house_tests(${TESTED}_${suffix} ${folder} ${NAME})
  endforeach()
  house_tests(${TESTED} . ${NAME})
endfunction()

function(house_library NAME)
  house_sources(${NAME} ${NAME} "" ${ARGN})
endfunction()

# main.cpp becomes the program; everything else is a library, so that tests reach it.
function(house_program NAME)
  cmake_parse_arguments(ARG "NOT_INSTALLED" "" "" ${ARGN})
  house_sources(${NAME}_parts ${NAME} main.cpp ${ARGN})
  add_executable(${NAME} main.cpp)
  target_link_libraries(${NAME} PRIVATE ${NAME}_parts)
  set_property(GLOBAL APPEND PROPERTY HOUSE_PROGRAMS ${NAME})
  if(NOT ARG_NOT_INSTALLED)
    set_property(GLOBAL APPEND PROPERTY HOUSE_INSTALLED ${NAME})
    install(TARGETS ${NAME} DESTINATION bin)
  endif()
  house_tests_run(${NAME} PROGRAM)
endfunction()

# module.cpp becomes the module, with what a program looks for in it; everything else is a library.
function(house_module NAME)
  cmake_parse_arguments(ARG "NOT_INSTALLED" "PLACE" "" ${ARGN})
  house_sources(${NAME}_parts ${NAME} module.cpp ${ARGN})
  add_library(${NAME} MODULE module.cpp)
  set_target_properties(${NAME} PROPERTIES
    PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${ARG_PLACE})
  target_link_libraries(${NAME} PRIVATE ${NAME}_parts)
  if(NOT ARG_NOT_INSTALLED)
    set_target_properties(${NAME} PROPERTIES INSTALL_RPATH "$ORIGIN/../../lib")
    install(TARGETS ${NAME} DESTINATION bin/${ARG_PLACE})
  endif()
  house_tests_run(${NAME} MODULE)
endfunction()

# Tells the tests of a folder where the file lies that they start or load.
function(house_tests_run NAME DEFINITION)
  house_extras(${NAME}_test NEEDS ${NAME} DEFINES ${DEFINITION}="$<TARGET_FILE:${NAME}>")
endfunction()

# Installs pages as they read where programs are started by their names: without ./run, and with what stands in a comment
# "installed" in place of the paragraph before it.
function(house_pages DESTINATION)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${ARGN})
  foreach(page ${ARGN})
    file(READ ${page} text)
    string(REGEX REPLACE "[^\n]+\n\n<!-- installed\n(([^-]|-[^-])+)\n-->" "\\1" text "${text}")
    string(REGEX REPLACE "[./]+/run " "" text "${text}")
    cmake_path(GET page FILENAME name)
    file(WRITE ${CMAKE_BINARY_DIR}/pages/${DESTINATION}/${name} "${text}")
    install(FILES ${CMAKE_BINARY_DIR}/pages/${DESTINATION}/${name} DESTINATION ${DESTINATION})
  endforeach()
endfunction()

# Leaves the list of programs where ./run finds it, and for ./test which program tests which folder.
function(house_finish)
  foreach(list programs tests)
    string(TOUPPER HOUSE_${list} property)
    get_property(entries GLOBAL PROPERTY ${property})
    list(JOIN entries "\n" lines)
    file(WRITE ${CMAKE_BINARY_DIR}/${list}.txt "${lines}\n")
  endforeach()
endfunction()

# Arrows between the folders run one way: a folder knows only those listed above it at the root.
add_test(NAME house/arrows
  COMMAND sh -c "find . -path ./build -prune -o \\( -name '*.cpp' -o -name '*.h' \\) -print | sed 's|^./||' | xargs awk -f cmake/arrows.awk CMakeLists.txt kavro/CMakeLists.txt"
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})

# Versions of clang-format differ in what they make of a source, so only the one of Debian 12 tells.
add_test(NAME house/format
  COMMAND sh -c "clang-format --version | grep -q 'version 14[.]' || exit 77; find . -path ./build -prune -o \\( -name '*.cpp' -o -name '*.h' \\) -print | xargs clang-format --dry-run -Werror"
  WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
set_tests_properties(house/format PROPERTIES SKIP_RETURN_CODE 77)

# What is installed has all that it links: no program looks for it in the build folder, which others do not have.
add_test(NAME house/installed
  COMMAND sh -c "folder=$(mktemp -d) && cmake --install . --prefix \"$folder\" >/dev/null && ldd \"$folder\"/bin/* \"$folder\"/bin/*/*.so >\"$folder/found\" 2>/dev/null; test -s \"$folder/found\" && ! grep 'not found' \"$folder/found\"; result=$?; rm -r \"$folder\"; exit $result"
  WORKING_DIRECTORY ${CMAKE_BINARY_DIR})

add_test(NAME house/renew COMMAND sh cmake/test_renew.sh WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})

# Games are made with what is installed, without these sources.
get_directory_property(options LINK_OPTIONS)
list(JOIN options " " options)
add_test(NAME house/game
  COMMAND sh ${PROJECT_SOURCE_DIR}/cmake/test_game.sh ${CMAKE_CXX_COMPILER} "${options}"
  WORKING_DIRECTORY ${CMAKE_BINARY_DIR})

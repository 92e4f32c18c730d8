# The common functions behind every folder's CMakeLists.txt:
#
#   house_library(bedrock LINKS services mathgfx)      all *.cpp of the folder
#   house_library(scenedoc FOLDERS model fsm LINKS …)  one library of several folders that refer to each other
#   house_program(packtool LINKS bedrock)              the same, as a program in build/PRESET/bin
#
# They also build tests/*.cpp of each folder into one test program and bench/*.cpp
# into one benchmark program, when these folders exist.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

option(HOUSE_SANITIZE "Build with the address and undefined behaviour sanitizers" OFF)

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

add_compile_options(-Wall -Wextra -Wpedantic -Wnon-virtual-dtor -Woverloaded-virtual -ffp-contract=off)
if(HOUSE_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

include_directories(${PROJECT_SOURCE_DIR})
find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
enable_testing()
include(GoogleTest)

# Tests are named after their folder, so that `./test bedrock` can pick them.
function(house_tests NAME FOLDER)
  set(directory ${CMAKE_CURRENT_SOURCE_DIR}/${FOLDER})
  cmake_path(NORMAL_PATH directory)
  string(REGEX REPLACE "/$" "" directory ${directory})
  file(GLOB tests CONFIGURE_DEPENDS ${directory}/tests/*.cpp)
  if(tests)
    file(RELATIVE_PATH prefix ${PROJECT_SOURCE_DIR} ${directory})
    add_executable(${NAME}_test ${tests})
    set_target_properties(${NAME}_test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${prefix}/tests)
    target_compile_definitions(${NAME}_test PRIVATE TEST_FIXTURES="${directory}/tests")
    target_link_libraries(${NAME}_test PRIVATE ${ARGN} testkit GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${NAME}_test TEST_PREFIX "${prefix}/" DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
  endif()
  file(GLOB benches CONFIGURE_DEPENDS ${directory}/bench/*.cpp)
  if(benches)
    add_executable(${NAME}_bench ${benches})
    set_target_properties(${NAME}_bench PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    target_link_libraries(${NAME}_bench PRIVATE ${ARGN} benchmark::benchmark_main)
  endif()
endfunction()

# Without sources it only passes on what it links.
function(house_archive NAME SOURCES LINKS)
  if(SOURCES)
    add_library(${NAME} STATIC ${SOURCES})
    target_link_libraries(${NAME} PUBLIC ${LINKS})
  else()
    add_library(${NAME} INTERFACE)
    target_link_libraries(${NAME} INTERFACE ${LINKS})
  endif()
endfunction()

function(house_library NAME)
  cmake_parse_arguments(ARG "" "" "FOLDERS;LINKS" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  foreach(folder ${ARG_FOLDERS})
    file(GLOB more CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(APPEND sources ${more})
    house_tests(${NAME}_${folder} ${folder} ${NAME})
  endforeach()
  house_archive(${NAME} "${sources}" "${ARG_LINKS}")
  house_tests(${NAME} . ${NAME})
endfunction()

# main.cpp becomes the program; everything else is a library, so that tests reach it.
function(house_program NAME)
  cmake_parse_arguments(ARG "" "" "LINKS" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/main.cpp)
  house_archive(${NAME}_parts "${sources}" "${ARG_LINKS}")
  add_executable(${NAME} main.cpp)
  target_link_libraries(${NAME} PRIVATE ${NAME}_parts)
  set_property(GLOBAL APPEND PROPERTY HOUSE_PROGRAMS ${NAME})
  house_tests(${NAME} . ${NAME}_parts)
  if(TARGET ${NAME}_test)
    add_dependencies(${NAME}_test ${NAME})
    target_compile_definitions(${NAME}_test PRIVATE PROGRAM="$<TARGET_FILE:${NAME}>")
  endif()
endfunction()

# Leaves the list of programs where ./run finds it.
function(house_finish)
  get_property(programs GLOBAL PROPERTY HOUSE_PROGRAMS)
  list(JOIN programs "\n" lines)
  file(WRITE ${CMAKE_BINARY_DIR}/programs.txt "${lines}\n")
endfunction()

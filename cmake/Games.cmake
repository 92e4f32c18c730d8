# What games are made with, in the installed folder: the CMake package ZorvelTools, which knows these libraries and what
# they stand on as Zorvel::NAME, and their headers. runtime/README.md tells how a game uses them.
set(next zonert zonestore qm2 sparklib frameview video zoneforgelib sparkmodel)
set(libraries)
while(next)
  list(POP_FRONT next library)
  if(library IN_LIST libraries)
    continue()
  endif()
  list(APPEND libraries ${library})

  # Headers that name Qt, Bullet and the like, or include such a one, are only for the sources here.
  get_property(folder TARGET ${library} PROPERTY SOURCE_DIR)
  file(RELATIVE_PATH place ${PROJECT_SOURCE_DIR} ${folder})
  install(DIRECTORY ${folder}/ DESTINATION include/${place} FILES_MATCHING PATTERN *.h PATTERN README.md
    PATTERN tests EXCLUDE PATTERN bench EXCLUDE
    REGEX "/windows/(Convert|CursorPicture|DC|GdiObjects|ImageList|Keyboard|ListView|RowView|SvgIcon|ToolBarTemplate|WindowEvents)[.]h" EXCLUDE
    REGEX "/physics/(Broadphase|Bullet|ContactSolver|Form|HullCollision|Penetration|Simulation|Surface|Tree)[.]h" EXCLUDE)

  # So nobody who links the library needs those either.
  get_property(links TARGET ${library} PROPERTY INTERFACE_LINK_LIBRARIES)
  set(exported)
  foreach(link ${links})
    if(TARGET ${link} AND NOT link MATCHES "::")
      list(APPEND next ${link})
      list(APPEND exported ${link})
    else()
      list(APPEND exported $<BUILD_INTERFACE:${link}>)
    endif()
  endforeach()
  set_property(TARGET ${library} PROPERTY INTERFACE_LINK_LIBRARIES ${exported})
  target_compile_features(${library} INTERFACE cxx_std_20)
endwhile()

install(TARGETS ${libraries} EXPORT ZorvelTools DESTINATION lib INCLUDES DESTINATION include)
# The exporter makes a game's levels while it is built, and the driver belongs to what it ships.
install(TARGETS zoneforge EXPORT ZorvelTools DESTINATION bin)
install(TARGETS makefont DESTINATION bin)
set_property(GLOBAL APPEND PROPERTY HOUSE_INSTALLED makefont)
install(TARGETS dx8drv EXPORT ZorvelTools DESTINATION bin/drivers)
install(EXPORT ZorvelTools NAMESPACE Zorvel:: FILE ZorvelToolsConfig.cmake DESTINATION lib/cmake/ZorvelTools)

# Newer than whatever was built with the former ones. A game that was built after a header had changed, but before it was
# installed, would keep objects that do not fit the libraries.
install(CODE [[
  set(files ${CMAKE_INSTALL_MANIFEST_FILES}) # and none of others that lie in the same folders
  list(FILTER files INCLUDE REGEX "/include/.*[.]h$|/lib/cmake/")
  list(TRANSFORM files PREPEND "$ENV{DESTDIR}")
  file(TOUCH_NOCREATE ${files})]])

# What that page names.
house_pages(include/runtime runtime/README.md)
install(DIRECTORY samples/game samples/walk DESTINATION bin/samples PATTERN tests EXCLUDE PATTERN README.md EXCLUDE)
house_pages(bin/samples/walk samples/walk/README.md)
house_pages(bin/samples/models samples/models/README.md)
install(FILES samples/models/figure.glb DESTINATION bin/samples/models)

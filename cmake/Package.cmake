# The installed folder as a Debian package, with a menu entry for each editor and a command for every program.

# Apart from the rest: these lie elsewhere, and only the package has them.
set(place /opt/zorvel-tools)
get_property(programs GLOBAL PROPERTY HOUSE_INSTALLED)
foreach(program ${programs})
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/package/bin)
  file(CREATE_LINK ${place}/bin/${program} ${CMAKE_BINARY_DIR}/package/bin/${program} SYMBOLIC)
endforeach()
install(DIRECTORY ${CMAKE_BINARY_DIR}/package/bin DESTINATION . COMPONENT desktop EXCLUDE_FROM_ALL)
install(FILES kavro/kavro.desktop particles/sparkedit/sparkedit.desktop DESTINATION share/applications
  COMPONENT desktop EXCLUDE_FROM_ALL)
install(FILES kavro/kavro.svg particles/sparkedit/sparkedit.svg DESTINATION share/icons/hicolor/scalable/apps
  COMPONENT desktop EXCLUDE_FROM_ALL)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME zorvel-tools)
set(CPACK_PACKAGE_VENDOR Zorvel)
set(CPACK_PACKAGE_CONTACT "Zorvel tools")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Content toolset of a game engine: level editor, lighting, effects and models")
set(CPACK_INSTALL_CMAKE_PROJECTS
  "${CMAKE_BINARY_DIR};tools;ALL;${place}"
  "${CMAKE_BINARY_DIR};tools;desktop;/usr")
set(CPACK_PACKAGING_INSTALL_PREFIX /)
set(CPACK_PRE_BUILD_SCRIPTS ${CMAKE_CURRENT_LIST_DIR}/debian/Folders.cmake)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION devel)
# The libraries that the programs link, and Mesa's drivers, which they load.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libegl-mesa0, libgl1-mesa-dri")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS xdg-utils) # opens reports and help
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA ${CMAKE_CURRENT_LIST_DIR}/debian/preinst
  ${CMAKE_CURRENT_LIST_DIR}/debian/postinst ${CMAKE_CURRENT_LIST_DIR}/debian/prerm)
# Each package is newer than the one before, and made for the release whose libraries it links.
set(CPACK_PROJECT_CONFIG_FILE ${CMAKE_CURRENT_LIST_DIR}/PackageVersion.cmake)
include(CPack)

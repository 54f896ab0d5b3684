# Installs the settings for every user, unless there are some: they are the administrator's. So they
# don't stand in the list of installed files either, by which the program is removed.
set(folder "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/etc/xdg")
set(file "${folder}/brelko.conf")
if(EXISTS "${file}" OR IS_SYMLINK "${file}")
    message(STATUS "Left as it is: ${file}")
else()
    message(STATUS "Installing: ${file}")
    file(COPY "${CMAKE_CURRENT_LIST_DIR}/brelko.conf" DESTINATION "${folder}" NO_SOURCE_PERMISSIONS)
endif()

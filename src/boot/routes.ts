// Every screen's path, from the files in app/. A file named ".web" is the browser front end's and not in this table.
export const routes = require.context('../../app', true, /^(?!.*\.web\.tsx$).*\.tsx$/, 'sync');

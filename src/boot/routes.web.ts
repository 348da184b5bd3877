// Every screen's path in the browser front end. Where a path has a file of its own for the browser, that one wins.
export const routes = require.context('../../app', true, /\.tsx$/, 'sync');
